/**
 * How far the host's journal of one note is. `txSeq` only grows: a number that was handed to the host is spent, whatever
 * the host answered, because it may have stored the steps although its answer was lost.
 */
import type { CrashJournalReplay } from './contract';

export interface NoteJournalState {
  generation: string;
  /** The last transaction handed to the host. */
  txSeq: number;
  /** Edits are taken. */
  isArmed: boolean;
  stored: Stored;
}

/** What the host has of the note on screen. Each gap and each compaction is an object of its own: late answers ask for it. */
export type Stored =
  /** The whole note as it is. */
  | { readonly kind: 'clean' }
  /** An older whole note, and the steps of every edit since. */
  | { readonly kind: 'journaling' }
  | Compacting
  /** Something is missing: the next change, or the retry timer, sends the whole note. */
  | { readonly kind: 'failed' };

/** The whole note is on its way to close a gap in the host's journal: steps of later edits wait for its answer. */
export interface Compacting {
  readonly kind: 'compacting';
  readonly buffered: (readonly unknown[])[];
  /** Later edits aren't in the buffer, which was full or couldn't take one so large; another compaction is owed. */
  hasOverflowed: boolean;
}

export function createJournalState(): NoteJournalState {
  return { generation: newGeneration(), txSeq: 0, isArmed: false, stored: { kind: 'clean' } };
}

/** The state in which a replayed journal ended. */
export function stateAfterReplay({ generation, baseThroughSeq }: CrashJournalReplay, txSeq: number): NoteJournalState {
  const kind = txSeq > baseThroughSeq ? 'journaling' : 'clean';
  return { generation, txSeq, isArmed: false, stored: { kind } };
}

let generations = 0;

function newGeneration(): string {
  generations += 1;
  return `editor-${Date.now().toString(36)}-${generations.toString(36)}`;
}
