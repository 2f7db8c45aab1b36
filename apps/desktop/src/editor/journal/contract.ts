/**
 * What the editor and a host that makes edits durable say to each other. Every edit goes to the host before it applies,
 * as a numbered transaction; now and then the whole note goes, so that the host can drop what it covers.
 */

export interface CrashJournalTransaction {
  readonly generation: string;
  /** One more than the transaction before it in the same generation. */
  readonly txSeq: number;
  /** The editing framework's steps as JSON. */
  readonly steps: readonly unknown[];
}

export interface EditorDocument {
  readonly version: 1;
  /** The kinds of blocks that the editor knew. A document without it comes from before they were named. */
  readonly kinds?: string;
  readonly document: unknown;
}

export interface CrashJournalCompaction {
  readonly generation: string;
  /** The last transaction that the note's text contains. */
  readonly throughSeq: number;
  /** The whole note text. */
  readonly body: string;
  readonly editorDocument: EditorDocument;
  /** True with the first compaction of a generation, false when another note took the editor over. */
  readonly arm?: boolean;
}

export interface CrashJournalReplay {
  readonly generation: string;
  readonly baseThroughSeq: number;
  readonly transactions: readonly CrashJournalTransaction[];
  /** The document that the transactions start from; without it, the one that the editor opened. */
  readonly editorDocument?: EditorDocument;
  /** The host began a new journal for the text that is on screen already; nothing is to be applied. */
  readonly liveRebase?: boolean;
  /** Names a base without a document. A new name means that the journal is to be read again. */
  readonly baseId?: string;
}

export type CrashJournalReplayResult =
  | { readonly generation: string; readonly throughSeq: number; readonly body: string }
  | { readonly generation: string; readonly error: string };

/** True: durable. False: refused. Nothing: the host chose not to store it now. */
export type DurabilityAnswer = boolean | null | undefined;

export interface JournalHost {
  /** While false, the journal waits and nothing can be typed. */
  readonly crashJournalReady?: boolean;
  readonly crashJournalReplay?: CrashJournalReplay;
  /** Answers at once, and truthy only when the steps are stored. */
  readonly onCrashJournalTransaction?: (transaction: CrashJournalTransaction) => unknown;
  readonly onCrashJournalCompact?: (compaction: CrashJournalCompaction) => DurabilityAnswer | Promise<DurabilityAnswer>;
  readonly onCrashJournalReplay?: (result: CrashJournalReplayResult) => void;
}
