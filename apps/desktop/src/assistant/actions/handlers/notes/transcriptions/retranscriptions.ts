/** The notes whose own recording can be written down again: the screens that show them register here, and tell how far that is. */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';

interface RetranscriptionOptions {
  /** "auto" finds it out. */
  readonly language: string;
  readonly diarization: boolean;
  readonly expectedSpeakers?: number;
}

interface RetranscriptionController {
  /** False while the note's recording is being written down already. */
  readonly start: (options: RetranscriptionOptions) => boolean;
}

interface RegisteredController {
  readonly noteId: string;
  readonly controller: RetranscriptionController;
}

/** In the order in which they came. */
const controllers = new Set<RegisteredController>();

/** Lets the assistant have a recording written down again. For the screen of its note. Gives the function that ends it. */
export function registerRetranscriptionController(noteId: string, controller: RetranscriptionController): () => void {
  const registered = { noteId, controller };
  controllers.add(registered);
  return () => controllers.delete(registered);
}

/** The one that came last. */
export function retranscriptionControllerFor(noteId: string): RetranscriptionController | null {
  return [...controllers].findLast((registered) => registered.noteId === noteId)?.controller ?? null;
}

interface RetranscriptionJob {
  /** The note. */
  readonly ownerId: string;
  readonly status: string;
}

interface RetranscriptionJobs {
  readonly jobs: Readonly<Record<string, RetranscriptionJob>>;
  readonly patch: (ownerId: string, fields: Partial<RetranscriptionJob>) => void;
  readonly clear: (ownerId: string) => void;
}

export const useRetranscriptionJobsStore = create<RetranscriptionJobs>()((set) => ({
  jobs: {},
  patch: (ownerId, fields) =>
    set(({ jobs }) => {
      const known = Object.hasOwn(jobs, ownerId) ? jobs[ownerId] : undefined;
      return { jobs: { ...jobs, [ownerId]: { status: '', ...known, ...fields, ownerId } } };
    }),
  clear: (ownerId) =>
    set(({ jobs }) => ({ jobs: Object.fromEntries(Object.entries(jobs).filter(([id]) => id !== ownerId)) })),
}));

registerAccountSteps({ reset: () => useRetranscriptionJobsStore.setState({ jobs: {} }) });
