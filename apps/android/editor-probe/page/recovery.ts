/** The app's answer when the page asks for its note: the text as last stored, and the edits after it. */
import { fieldsOf, isRecord, nonEmptyTextOr, numberFrom } from '@/domain/unknown-value';
import type { CrashJournalReplay } from '@/editor/journal/contract';

export interface JournalRecovery {
  readonly documentId: string;
  readonly title: string;
  /** The last revision that the app has stored. */
  readonly revision: number;
  /** Ids of inserted texts that the note already holds. */
  readonly delivered: readonly string[];
  /** The whole note text. */
  readonly body: string;
  readonly replay?: CrashJournalReplay;
}

declare global {
  interface Window {
    /** The page's first script asked for it, see `ask-for-note.js`. */
    readonly noteAnswer?: Promise<Response>;
  }
}

export async function fetchRecovery(): Promise<JournalRecovery> {
  const response = await (window.noteAnswer ?? fetch('/journal/recovery'));
  if (!response.ok) throw new Error('local_recovery_failed');
  return readRecovery(await response.json());
}

function readRecovery(answer: unknown): JournalRecovery {
  const { documentId, title, revision, delivered, body, replay } = fieldsOf(answer);
  // An empty note in place of a missing one would soon be stored over it.
  if (typeof documentId !== 'string' || typeof body !== 'string') throw new Error('local_recovery_failed');
  return {
    documentId,
    body,
    title: nonEmptyTextOr(title, ''),
    revision: numberFrom(revision) ?? 0,
    delivered: Array.isArray(delivered) ? delivered.map(String) : [],
    // The editor checks each step, and says so when the journal is broken.
    ...(isRecord(replay) && { replay: replay as unknown as CrashJournalReplay }),
  };
}
