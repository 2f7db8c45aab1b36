/**
 * The crash journal of the note on screen. Its filter hands the steps of every edit to the host before the edit applies.
 * When the host refuses, the edit stands and the whole note is sent as soon as the host takes it. Until the journal is
 * armed nothing can be typed, for nothing could be kept.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { EXTERNAL_SYNC_META } from '@/domain/transaction-meta';
import { reportError } from '@/foundation/failures/report-error';
import type { CrashJournalCompaction, DurabilityAnswer, JournalHost } from './contract';
import { editorDocumentOf } from './document-json';
import { createJournalState, type NoteJournalState, type Snapshot } from './journal-state';

export interface JournalPorts {
  /** The host's callbacks as they are now. */
  readonly host: () => JournalHost;
  /** The document on screen, or null when the editor is gone. */
  readonly document: () => Node | null;
  /** The whole note text of a document. */
  readonly noteText: (document: Node) => string;
}

export interface NoteJournal {
  readonly state: NoteJournalState;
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
  /** Sends what the host still lacks, and nothing more after it. */
  close(): void;
  /** Says and sends nothing more: the host's callbacks belong to another note now. */
  stop(): void;
}

const LARGEST_TRANSACTION_CHARS = 131_072;
const MOST_BUFFERED = 256;
const MOST_WRITES = 2;
const SNAPSHOT_TIMEOUT_MS = 10_000;
const RETRY_WAITS_MS = [1_000, 2_000, 5_000, 10_000, 30_000];

export function createNoteJournal({ host, document: liveDocument, noteText }: JournalPorts): NoteJournal {
  const state = createJournalState();
  const answers = new Set<Promise<unknown>>();
  const reported = new Set<string>();
  let retry: { readonly timer: ReturnType<typeof setTimeout> } | null = null;
  let retries = 0;
  /** Tells a compaction's late answer whether anything went wrong since it was sent. */
  let gaps = 0;
  let sentText = '';
  let isStopped = false;

  const report = (kind: 'transaction' | 'compact', code: string) => {
    if (isStopped || reported.has(`${kind} ${code}`)) return;
    reported.add(`${kind} ${code}`);
    reportError(`editor.crashJournal.${kind}`, new Error(code));
  };

  const succeed = () => {
    state.hasFailed = false;
    retries = 0;
    reported.clear();
  };

  const owe = () => {
    state.hasFailed = true;
    gaps += 1;
  };

  const fail = (kind: 'transaction' | 'compact', code: string) => {
    owe();
    report(kind, code);
    scheduleRetry();
  };

  const scheduleRetry = () => {
    if (retry || isStopped || !host().onCrashJournalCompact) return;
    const wait = RETRY_WAITS_MS[Math.min(retries, RETRY_WAITS_MS.length - 1)];
    const timer = setTimeout(() => {
      retry = null;
      if (state.snapshot) return;
      retries += 1;
      compactOnLifecycle();
      if (state.hasFailed && !state.snapshot) scheduleRetry();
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
    const transaction = { generation: state.generation, txSeq: state.txSeq, steps };
    try {
      if (host().onCrashJournalTransaction?.(transaction)) return true;
    } catch {
      // The host says itself what went wrong; for the journal a failure is a refusal.
    }
    fail('transaction', 'editor-crash-journal-write-failed');
    return false;
  };

  /** Closes the gap in the host's journal. Steps of later edits wait until the host has answered. */
  const compactFailedJournal = (document: Node, reason: string) => {
    if (state.writesInFlight >= MOST_WRITES) {
      overflow();
      return;
    }
    const snapshot: Snapshot = { throughSeq: state.txSeq, buffered: [], hasOverflowed: false };
    let answer: DurabilityAnswer | Promise<DurabilityAnswer>;
    try {
      answer = send(document, noteText(document));
    } catch (failure) {
      fail('compact', `${reason}:${messageOf(failure)}`);
      return;
    }
    if (!(answer instanceof Promise)) {
      settle(snapshot, reason, answer);
      return;
    }

    state.snapshot = snapshot;
    state.hasFailed = false;
    state.writesInFlight += 1;
    const timer = setTimeout(() => stall(snapshot, 'snapshot-timeout'), SNAPSHOT_TIMEOUT_MS);
    const finish = (apply: () => void) => {
      clearTimeout(timer);
      state.writesInFlight -= 1;
      if (state.snapshot !== snapshot) return;
      state.snapshot = null;
      apply();
    };
    track(answer).then(
      (result) => finish(() => settle(snapshot, reason, result)),
      (failure: unknown) => finish(() => fail('compact', `${reason}:${messageOf(failure)}`)),
    );
  };

  const settle = (snapshot: Snapshot, reason: string, answer: DurabilityAnswer) => {
    if (!answer) {
      fail('compact', `${reason}:compact-returned-false`);
      return;
    }
    state.compactedThroughSeq = snapshot.throughSeq;
    if (snapshot.hasOverflowed) {
      owe();
      scheduleRetry();
      return;
    }
    succeed();
    for (const steps of snapshot.buffered) if (!handOver(steps)) return;
    // The host has these edits now, but not yet the text with them.
    if (snapshot.buffered.length > 0) scheduleRetry();
  };

  const overflow = () => {
    if (state.snapshot) {
      state.snapshot.buffered.length = 0;
      state.snapshot.hasOverflowed = true;
    } else {
      owe();
      scheduleRetry();
    }
  };

  const stall = (snapshot: Snapshot, reason: string) => {
    if (state.snapshot !== snapshot) return;
    report('compact', reason);
    if (state.writesInFlight > 1) {
      overflow();
      return;
    }
    state.snapshot = null;
    owe();
    scheduleRetry();
  };

  const admits = (transaction: Transaction): boolean => {
    if (!transaction.docChanged || isFromOutside(transaction)) {
      if (transaction.docChanged) oweNote();
      return true;
    }
    if (!host().onCrashJournalCompact) {
      if (host().onCrashJournalTransaction) handOver(stepsOf(transaction));
      return true;
    }
    if (!state.isArmed) return false;

    const steps = stepsOf(transaction);
    if (state.snapshot && !state.snapshot.hasOverflowed && state.snapshot.buffered.length >= MOST_BUFFERED) {
      stall(state.snapshot, 'snapshot-buffer-limit');
    }
    if (state.hasFailed || JSON.stringify(steps).length > LARGEST_TRANSACTION_CHARS) {
      compactFailedJournal(transaction.doc, 'external-sync');
    } else if (!state.snapshot) {
      handOver(steps);
    } else if (!state.snapshot.hasOverflowed) {
      state.snapshot.buffered.push(steps);
    }
    return true;
  };

  /** The note changed in a way that no step tells: the whole note follows. */
  const oweNote = () => {
    if (!state.isArmed) return;
    state.snapshot = null;
    owe();
    scheduleRetry();
  };

  const compactChange = (document: Node, text: string) => {
    // Other reading preferences are no edit.
    if (!isHostBehind() && text !== sentText) oweNote();
    if (state.snapshot || !state.isArmed) return;
    trackCompaction(() => send(document, text));
  };

  const isHostBehind = (): boolean => {
    const { isArmed, snapshot, hasFailed, txSeq, compactedThroughSeq } = state;
    if (!isArmed || !host().onCrashJournalCompact) return false;
    return snapshot ? snapshot.hasOverflowed || snapshot.buffered.length > 0 : hasFailed || compactedThroughSeq < txSeq;
  };

  const compactOnLifecycle = () => {
    const document = liveDocument();
    if (!document || !isHostBehind()) return;
    if (state.snapshot || state.hasFailed) compactFailedJournal(document, 'lifecycle');
    else compactWhole(document);
  };

  const compactWhole = (document: Node) => trackCompaction(() => send(document, noteText(document)));

  const close = () => {
    const document = liveDocument();
    if (document && isHostBehind()) compactWhole(document);
    stop();
  };

  const stop = () => {
    isStopped = true;
    state.isArmed = false;
    state.snapshot = null;
    if (retry) clearTimeout(retry.timer);
  };

  /** A compaction of a journal without gaps: edits go on beside it. No answer, given on purpose, changes nothing. */
  const trackCompaction = (start: () => DurabilityAnswer | Promise<DurabilityAnswer>) => {
    const { generation, txSeq } = state;
    const gapsBefore = gaps;
    const take = (answer: DurabilityAnswer) => {
      if (answer === false) refuse('compact-returned-false');
      if (!answer || isStopped || state.generation !== generation) return;
      state.compactedThroughSeq = Math.max(state.compactedThroughSeq, txSeq);
      if (gaps === gapsBefore) succeed();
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
    state,
    admits,
    compactChange,
    compactOnLifecycle,
    send,
    flush: async () => {
      compactOnLifecycle();
      // Steps that wait for an answer have no number yet, so nobody could say what a whole note covers.
      do await Promise.allSettled(answers);
      while (state.snapshot);
    },
    close,
    stop,
  };
}

/** Also what plugins add to a change from outside: they repair what the host gave. */
function isFromOutside(transaction: Transaction): boolean {
  const cause = transaction.getMeta('appendedTransaction') as Transaction | undefined;
  return [transaction, cause].some((each) => each?.getMeta(EXTERNAL_SYNC_META) === true);
}

function stepsOf(transaction: Transaction): readonly unknown[] {
  return transaction.steps.map((step) => step.toJSON() as unknown);
}

export function messageOf(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : String(failure);
  return message.trim().slice(0, 300) || 'unknown';
}
