/**
 * The processes whose results will land in a note, each with the place where it will. An entry outlives the block that shows
 * the process: by it the block comes back when the note is opened again, and a result finds its place in a closed note.
 */
import { create } from 'zustand';

/** What is at work: a document becoming a note, a recording becoming text, or several of them. */
export type ProcessingKind = 'convert' | 'transcribe' | 'batch';

export interface AwaitedResult {
  readonly processId: string;
  /** The id of the note. */
  readonly ownerId: string | null;
  readonly kind: ProcessingKind;
  /** Names the work, as the name of a file does. */
  readonly label: string;
  /** Where the block was when it was last placed, or when its note closed. */
  readonly anchorPos: number;
}

export interface BackgroundEntry extends AwaitedResult {
  /** The person sent the work away; only a thin line shows where its result will stand. */
  readonly backgrounded: boolean;
  /** Why the block isn't in the note: its place is lost, or no editor shows the note. */
  readonly issue: 'anchor' | 'note' | null;
  /** The Markdown around the place, as it was when the note closed. */
  readonly context?: TextAround;
  /** The result goes to the end of the note, whatever its place was. */
  readonly appendAtEnd?: boolean;
}

export interface TextAround {
  readonly before: string;
  readonly after: string;
}

interface BackgroundProcessingState {
  readonly entries: ReadonlyMap<string, BackgroundEntry>;
  /** Of one that is known only another owner is taken. */
  remember(result: AwaitedResult): void;
  background(result: AwaitedResult): void;
  /** Changes an entry; one that is gone stays gone. */
  update(processId: string, changes: Partial<Omit<BackgroundEntry, 'processId'>>): void;
  clear(processId: string): void;
  reset(): void;
}

export const useBackgroundProcessingStore = create<BackgroundProcessingState>()((set, get) => {
  const keep = (entry: BackgroundEntry) => set({ entries: new Map(get().entries).set(entry.processId, entry) });
  return {
    entries: new Map(),
    remember: (result) => {
      const known = get().entries.get(result.processId);
      if (!known) keep({ ...result, backgrounded: false, issue: null });
      else if (result.ownerId && result.ownerId !== known.ownerId) keep({ ...known, ownerId: result.ownerId });
    },
    background: (result) => {
      const known = get().entries.get(result.processId);
      keep({ ...known, ...result, ownerId: result.ownerId ?? known?.ownerId ?? null, backgrounded: true, issue: null });
    },
    update: (processId, changes) => {
      const known = get().entries.get(processId);
      if (known) keep({ ...known, ...changes });
    },
    clear: (processId) => {
      const entries = new Map(get().entries);
      if (entries.delete(processId)) set({ entries });
      resolvers.delete(processId);
    },
    reset: () => {
      set({ entries: new Map() });
      resolvers.clear();
    },
  };
});

/**
 * Puts a result into the text of a note that is open, where the block of its process stands. Null when the editor shows another
 * text, or the block is gone.
 */
export type AnchorResolver = (noteBody: string, result: string) => string | null;

const resolvers = new Map<string, AnchorResolver>();

export function setProcessingAnchorResolver(processId: string, resolver: AnchorResolver | null): void {
  if (resolver) resolvers.set(processId, resolver);
  else resolvers.delete(processId);
}

export function processingAnchorResolver(processId: string): AnchorResolver | undefined {
  return resolvers.get(processId);
}
