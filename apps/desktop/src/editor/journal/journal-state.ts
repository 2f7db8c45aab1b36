/**
 * The counters and marks of one note's journal. `txSeq` only grows: a number that was handed to the host is spent, whatever
 * the host answered, because it may have stored the steps although its answer was lost.
 */
import type { CrashJournalReplay } from './contract';

export interface NoteJournalState {
  generation: string;
  /** The last transaction handed to the host. */
  txSeq: number;
  /** The last transaction that an accepted compaction covers. */
  compactedThroughSeq: number;
  isArmed: boolean;
  /** The host lacks something: the next change, or the retry timer, sends the whole note. */
  hasFailed: boolean;
  snapshot: Snapshot | null;
  /** Compactions that the host hasn't answered yet. */
  writesInFlight: number;
}

/** A compaction on its way while the host's journal has a gap: later steps wait for its answer. */
export interface Snapshot {
  readonly throughSeq: number;
  readonly buffered: (readonly unknown[])[];
  /** More was typed than the buffer holds; another compaction is owed. */
  hasOverflowed: boolean;
}

export function createJournalState(): NoteJournalState {
  return {
    generation: newGeneration(),
    txSeq: 0,
    compactedThroughSeq: 0,
    isArmed: false,
    hasFailed: false,
    snapshot: null,
    writesInFlight: 0,
  };
}

/** Goes on where the replayed journal ended. */
export function continueReplay(state: NoteJournalState, replay: CrashJournalReplay, throughSeq: number): void {
  Object.assign(state, {
    ...createJournalState(),
    generation: replay.generation,
    txSeq: throughSeq,
    compactedThroughSeq: replay.baseThroughSeq,
  });
}

let generations = 0;

function newGeneration(): string {
  generations += 1;
  return `editor-${Date.now().toString(36)}-${generations.toString(36)}`;
}
