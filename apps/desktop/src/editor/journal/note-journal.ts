/**
 * The crash journal of the note on screen. Its filter hands the steps of every edit to the host before the edit applies.
 * When the host refuses, the edit stands and the whole note is sent as soon as the host takes it. Until the journal is armed
 * nothing can be typed, for nothing could be kept.
 *
 *     clean        the host has the note as it is on screen
 *       ↓ an edit: the host takes its steps
 *     journaling   the host has the last whole note, and every step since
 *       ↓ the host refuses steps; an edit is too large for a record; the host's own text came in
 *     failed       the host lacks something that no step will tell it
 *       ↓ the next edit, a lost focus, or a timer: the whole note goes out
 *     compacting   the steps of new edits wait for the answer
 *       ↓ it is kept: "clean", or "journaling" once the waiting steps are handed over
 *       ↓ it is refused, no answer comes, or too many steps wait: "failed"
 *
 * From "journaling" a whole note that the host keeps leads back to "clean".
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import {
  EXTERNAL_SYNC_META,
  TRANSCRIPT_DELIVERY_GUARD_META,
  TRANSCRIPT_REPLACEMENT_META,
  WHOLE_NOTE_META,
} from '@/domain/transaction-meta';
import { reportError } from '@/foundation/failures/report-error';
import { rememberTranscriptPublication } from '@/text/transcript/publications';
import { frameDrawn } from '../document/frame-drawn';
import type { CrashJournalCompaction, CrashJournalReplay, DurabilityAnswer, JournalHost } from './contract';
import { editorDocumentOf } from './document-json';
import { type Compacting, createJournalState, type NoteJournalState, stateAfterReplay } from './journal-state';

export interface JournalPorts {
  /** The host's callbacks as they are now. */
  readonly host: () => JournalHost;
  /** The document on screen, or null when the editor is gone. */
  readonly document: () => Node | null;
  /** The whole note text of a document. */
  readonly noteText: (document: Node) => string;
}

export interface NoteJournal {
  readonly state: Readonly<NoteJournalState>;
  /** Goes on where the replayed journal ended; it is to be armed anew. */
  continueReplay(replay: CrashJournalReplay, throughSeq: number): void;
  /** Takes edits from now on. */
  arm(): void;
  /** Takes no edit until it is armed again. */
  disarm(): void;
  /** Whether the transaction may apply. Every transaction passes here once, right before it does. */
  admits(transaction: Transaction): boolean;
  /** Sends the whole note that goes to the host's listener, too. */
  compactChange(document: Node, text: string): void;
  /** Sends what the host still lacks: when the editor loses the focus or hides. */
  compactOnLifecycle(): void;
  /** Resolves when the host has answered every compaction. */
  flush(): Promise<void>;
  /** Sends a compaction and tells whether the host keeps it. */
  send(document: Node, text: string, arm?: boolean): DurabilityAnswer | Promise<DurabilityAnswer>;
  /** Notes that the host keeps a compaction of the note as it was at `throughSeq`, and that nothing is missing there. */
  succeed(throughSeq: number): void;
  /** Reports a failure once, until the host keeps a compaction. */
  report(kind: FailureKind, code: string, options?: FailureOptions): void;
  /** Sends what the host still lacks, and nothing more after it. */
  close(): void;
  /** Says and sends nothing more: the host's callbacks belong to another note now. */
  stop(): void;
}

type FailureKind = 'transaction' | 'compact' | 'prearm';

interface FailureOptions extends ErrorOptions {
  /** Shown to the person in place of a general text. */
  readonly message?: string;
}

const LARGEST_TRANSACTION_CHARS = 131_072;
const MOST_BUFFERED = 256;
const MOST_WRITES = 2;
const SNAPSHOT_TIMEOUT_MS = 10_000;
const RETRY_WAITS_MS = [1_000, 2_000, 5_000, 10_000, 30_000];

export function createNoteJournal({ host, document: liveDocument, noteText }: JournalPorts): NoteJournal {
  let state = createJournalState();
  const answers = new Set<Promise<unknown>>();
  const reported = new Set<string>();
  let retry: { readonly timer: ReturnType<typeof setTimeout> } | null = null;
  let retries = 0;
  /** Compactions that close a gap, and that the host hasn't answered yet. */
  let writesInFlight = 0;
  let sentText = '';
  let isStopped = false;
  /** Hear whether the host keeps the note as it is now. */
  let waiting: ((isKept: boolean) => void)[] = [];

  const report: NoteJournal['report'] = (kind, code, { message, cause } = {}) => {
    if (isStopped || reported.has(`${kind} ${code}`)) return;
    reported.add(`${kind} ${code}`);
    reportError(`editor.crashJournal.${kind}`, new Error(code, { cause }), { message });
  };

  const succeed = (throughSeq: number) => {
    // An answer may come after that to a later compaction.
    if (state.stored.kind !== 'clean') state.stored = { kind: throughSeq === state.txSeq ? 'clean' : 'journaling' };
    retries = 0;
    reported.clear();
  };

  /** The host lacks something that no step will tell it: the whole note follows. */
  const oweNote = () => {
    state.stored = { kind: 'failed' };
    scheduleRetry();
  };

  const fail = (kind: FailureKind, code: string) => {
    report(kind, code);
    oweNote();
  };

  const scheduleRetry = () => {
    if (retry || isStopped || !host().onCrashJournalCompact) return;
    const wait = RETRY_WAITS_MS[Math.min(retries, RETRY_WAITS_MS.length - 1)];
    const timer = setTimeout(() => {
      retry = null;
      if (state.stored.kind === 'compacting') return;
      retries += 1;
      compactOnLifecycle();
      if (state.stored.kind === 'failed') scheduleRetry();
    }, wait);
    retry = { timer };
  };

  const send: NoteJournal['send'] = (document, text, arm) => {
    sentText = text;
    const compaction: CrashJournalCompaction = {
      generation: state.generation,
      throughSeq: state.txSeq,
      body: text,
      editorDocument: editorDocumentOf(document),
      ...(arm !== undefined && { arm }),
    };
    return host().onCrashJournalCompact?.(compaction);
  };

  const track = <T>(answer: Promise<T>): Promise<T> => {
    answers.add(answer);
    const forget = () => answers.delete(answer);
    answer.then(forget, forget);
    return answer;
  };

  const handOver = (steps: readonly unknown[]): boolean => {
    state.txSeq += 1;
    if (state.stored.kind === 'clean') state.stored = { kind: 'journaling' };
    const transaction = { generation: state.generation, txSeq: state.txSeq, steps };
    try {
      if (host().onCrashJournalTransaction?.(transaction)) return true;
    } catch {
      // The host says itself what went wrong; for the journal a failure is a refusal.
    }
    fail('transaction', 'editor-crash-journal-write-failed');
    return false;
  };

  /** Sends the whole note to close a gap in the host's journal. */
  const closeGap = (document: Node, reason: string) => {
    if (writesInFlight >= MOST_WRITES) {
      overflow();
      return;
    }
    const compacting: Compacting = { kind: 'compacting', buffered: [], hasOverflowed: false };
    const refuse = (failure: unknown) => fail('compact', `${reason}:${messageOf(failure)}`);
    const settle = (answer: DurabilityAnswer) => {
      if (answer) takeUp(compacting);
      else refuse('compact-returned-false');
    };
    let answer: DurabilityAnswer | Promise<DurabilityAnswer>;
    try {
      answer = send(document, noteText(document));
    } catch (failure) {
      refuse(failure);
      return;
    }
    if (!(answer instanceof Promise)) {
      settle(answer);
      return;
    }

    state.stored = compacting;
    writesInFlight += 1;
    const timer = setTimeout(() => stall(compacting, 'snapshot-timeout'), SNAPSHOT_TIMEOUT_MS);
    const finish = (apply: () => void) => {
      clearTimeout(timer);
      writesInFlight -= 1;
      if (state.stored === compacting) apply();
    };
    track(answer).then(
      (result) => finish(() => settle(result)),
      (failure: unknown) => finish(() => refuse(failure)),
    );
  };

  /** Goes on after the gap is closed, with the edits that were made meanwhile. */
  const takeUp = ({ buffered, hasOverflowed }: Compacting) => {
    succeed(state.txSeq);
    for (const steps of buffered) if (!handOver(steps)) return;
    if (hasOverflowed) {
      oweNote();
      return;
    }
    // The host has these edits now, but not yet the text with them.
    if (buffered.length > 0) scheduleRetry();
    tellWaiting(true);
  };

  const tellWaiting = (isKept: boolean) => {
    const told = waiting;
    waiting = [];
    for (const tell of told) tell(isKept);
  };

  /**
   * Notes that the host lacks edits, which it now needs as a whole note. Steps that wait for an answer still get there.
   */
  const overflow = () => {
    if (state.stored.kind === 'compacting') state.stored.hasOverflowed = true;
    else oweNote();
  };

  /** Gives up waiting for the host's answer to a compaction. */
  const stall = (compacting: Compacting, reason: string) => {
    if (state.stored !== compacting) return;
    report('compact', reason);
    if (writesInFlight > 1) overflow();
    else oweNote();
  };

  const admits = (transaction: Transaction): boolean => {
    if (!transaction.docChanged) return true;
    if (isFromOutside(transaction)) {
      if (state.isArmed) oweNote();
      return true;
    }
    if (!isStillWanted(transaction)) return false;
    if (!host().onCrashJournalCompact) {
      if (host().onCrashJournalTransaction) handOver(stepsOf(transaction));
      return true;
    }
    if (!state.isArmed) return false;
    keep(transaction);
    const isKept = state.stored.kind === 'clean' || state.stored.kind === 'journaling';
    if (!isKept && transaction.getMeta(TRANSCRIPT_REPLACEMENT_META) === true) {
      rememberTranscriptPublication(transaction, new Promise((resolve) => waiting.push(resolve)));
    }
    return true;
  };

  /** Brings one edit to the host, or makes it wait there where the host can't take it yet. */
  const keep = (transaction: Transaction) => {
    const { stored } = state;
    if (stored.kind === 'compacting' && !stored.hasOverflowed && stored.buffered.length >= MOST_BUFFERED) {
      stall(stored, 'snapshot-buffer-limit');
    }
    if (isGapOpen()) {
      // What a plugin adds to an edit is shown, and sent, together with it.
      const isAddition = transaction.before !== liveDocument();
      if (isAddition) overflow();
      else closeGap(transaction.doc, 'external-sync');
      return;
    }
    const steps = stepsOf(transaction);
    const isRecord = transaction.getMeta(WHOLE_NOTE_META) === undefined && isSmall(steps);
    if (!isRecord) showFirst();
    else if (state.stored.kind === 'compacting') state.stored.buffered.push(steps);
    else handOver(steps);
  };

  const isGapOpen = () =>
    state.stored.kind === 'compacting' ? state.stored.hasOverflowed : state.stored.kind === 'failed';

  /** Writing a long note takes its time, so the person sees the edit before the host gets it. */
  const showFirst = () => {
    overflow();
    void frameDrawn().then(() => {
      const document = liveDocument();
      if (document && !isStopped && isGapOpen()) closeGap(document, 'external-sync');
    });
  };

  const compactChange = (document: Node, text: string) => {
    // Other reading preferences are no edit.
    if (state.isArmed && !isHostBehind() && text !== sentText) oweNote();
    if (!state.isArmed || state.stored.kind === 'compacting') return;
    trackCompaction(() => send(document, text));
  };

  const isHostBehind = (): boolean => {
    const { isArmed, stored } = state;
    if (!isArmed || !host().onCrashJournalCompact) return false;
    return stored.kind === 'compacting' ? stored.hasOverflowed || stored.buffered.length > 0 : stored.kind !== 'clean';
  };

  const compactOnLifecycle = () => {
    const document = liveDocument();
    if (!document || !isHostBehind()) return;
    if (state.stored.kind === 'journaling') compactWhole(document);
    else closeGap(document, 'lifecycle');
  };

  const compactWhole = (document: Node) => trackCompaction(() => send(document, noteText(document)));

  const close = () => {
    const document = liveDocument();
    if (document && isHostBehind()) compactWhole(document);
    stop();
  };

  const stop = () => {
    isStopped = true;
    tellWaiting(false);
    // Steps that still wait for an answer are dropped with it.
    state = createJournalState();
    if (retry) clearTimeout(retry.timer);
  };

  /** A compaction of a journal without gaps: edits go on beside it. No answer, given on purpose, changes nothing. */
  const trackCompaction = (start: () => DurabilityAnswer | Promise<DurabilityAnswer>) => {
    const { generation, txSeq, stored: before } = state;
    const take = (answer: DurabilityAnswer) => {
      if (answer === false) refuse('compact-returned-false');
      if (!answer || state.generation !== generation) return;
      const { stored } = state;
      const hasNewGap = stored !== before && (stored.kind === 'compacting' || stored.kind === 'failed');
      if (hasNewGap) return;
      succeed(txSeq);
      tellWaiting(true);
    };
    const refuse = (failure: unknown) => {
      report('compact', `lifecycle:${messageOf(failure)}`);
      scheduleRetry();
    };
    try {
      const answer = start();
      if (answer instanceof Promise) track(answer).then(take, refuse);
      else take(answer);
    } catch (failure) {
      refuse(failure);
    }
  };

  return {
    get state() {
      return state;
    },
    continueReplay: (replay, throughSeq) => {
      state = stateAfterReplay(replay, throughSeq);
    },
    arm: () => {
      state.isArmed = true;
    },
    disarm: () => {
      state.isArmed = false;
    },
    admits,
    compactChange,
    compactOnLifecycle,
    send,
    succeed,
    report,
    flush: async () => {
      compactOnLifecycle();
      // Steps that wait for an answer have no number yet, so nobody could say what a whole note covers.
      do await Promise.allSettled(answers);
      while (state.stored.kind === 'compacting');
    },
    close,
    stop,
  };
}

/** Whether a transaction brings in what the host gave, or is a plugin's repair of that. */
function isFromOutside(transaction: Transaction): boolean {
  const cause = transaction.getMeta('appendedTransaction') as Transaction | undefined;
  return [transaction, cause].some((each) => each?.getMeta(EXTERNAL_SYNC_META) === true);
}

/** Whether a transcript that comes late still belongs into the note. */
function isStillWanted(transaction: Transaction): boolean {
  const guard: unknown = transaction.getMeta(TRANSCRIPT_DELIVERY_GUARD_META);
  const isGuarded = transaction.getMeta(TRANSCRIPT_REPLACEMENT_META) === true && typeof guard === 'function';
  return !isGuarded || guard() === true;
}

function isSmall(steps: readonly unknown[]): boolean {
  return JSON.stringify(steps).length <= LARGEST_TRANSACTION_CHARS;
}

function stepsOf(transaction: Transaction): readonly unknown[] {
  return transaction.steps.map((step) => step.toJSON() as unknown);
}

export function messageOf(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : String(failure);
  return message.trim().slice(0, 300) || 'unknown';
}
