/**
 * Makes edits durable in the app. An edit's steps go there in a synchronous request, so they are stored before the next
 * key counts; whole notes go there in the background and are durable when their receipt comes. No failure here takes an
 * edit back: the editor goes on, and sends the whole note until the app takes it.
 */
import type {
  CrashJournalCompaction,
  CrashJournalReplayResult,
  CrashJournalTransaction,
} from '@/components/editor/journal/contract';
import { editorDocumentOf } from '@/components/editor/journal/document-json';
import { page, readyHandle } from '../page/state';
import { envelopeOf, postToApp, raiseRevision } from './envelope';
import { reportEditorError, sendEditorEvent } from './events';

export interface DurableReceipt {
  readonly ok: boolean;
  /** A code, when the app refused. */
  readonly error?: string;
  readonly generation?: string;
  readonly txSeq?: number;
  readonly revision?: number;
}

const LARGE_NOTE_COMPACT_CHARS = 200_000;
const LARGE_NOTE_COMPACT_INTERVAL_MS = 5_000;
const DURABLE_RECEIPT_TIMEOUT_MS = 15_000;

/** The last journal entry that the app has, as far as the page knows. */
const confirmed = { generation: '', sequence: 0 };
const lastCompaction = { generation: '', throughSeq: -1, at: 0 };
const receipts = new Map<number, { resolve: (durable: true) => void; reject: (failure: Error) => void }>();
let requests = 0;
let changes = 0;
let deferredFlush: ReturnType<typeof setTimeout> | undefined;
let hasReportedReplay = false;

/** Called with each change notification of the editor. */
export function noteChanged(): void {
  changes += 1;
  sendEditorEvent('changed');
}

export function confirmedJournal(): Readonly<typeof confirmed> {
  return confirmed;
}

export function appendDurableTransaction(transaction: CrashJournalTransaction): boolean {
  const { generation, txSeq } = transaction;
  const message = encodeURIComponent(envelopeOf('append', { ...transaction }));
  try {
    const request = new XMLHttpRequest();
    request.open('GET', `/journal/append?message=${message}`, false);
    request.send();
    if (request.status !== 200) throw new Error('durable_append_rejected');
    const receipt = JSON.parse(request.responseText) as DurableReceipt;
    const isOurs = receipt.ok === true && receipt.generation === generation && receipt.txSeq === txSeq;
    if (!isOurs) throw new Error('durable_receipt_mismatch');
    noteDurableReceipt(receipt);
    sendEditorEvent('saved', { pendingSync: true });
    return true;
  } catch (failure) {
    // The number is spent all the same: the app may have stored the steps although its answer was lost.
    noteDurableReceipt({ ok: false, generation, txSeq });
    reportEditorError(failure, true);
    return false;
  }
}

/**
 * Sends the whole note. Answers nothing when a long note was sent only just before: then one flush follows later, for all
 * that was typed meanwhile.
 */
export async function compactDurableNote(
  compaction: CrashJournalCompaction,
  isForced = false,
): Promise<true | undefined> {
  const { editorDocument, ...rest } = compaction;
  const changesBefore = changes;
  await Promise.resolve();
  // The editor calls its change listener in the same turn in which it hands over a compaction of that change.
  const followsChange = changes !== changesBefore;
  if (!isForced && followsChange && wasSentJustNow(compaction)) {
    deferredFlush ??= setTimeout(() => {
      flushDurableNote().catch((failure: unknown) => reportEditorError(failure, true));
    }, LARGE_NOTE_COMPACT_INTERVAL_MS);
    return undefined;
  }

  const payload = { ...rest, editorDocumentJson: JSON.stringify(editorDocument), title: page.note?.title };
  await requestDurableReceipt('compact', payload);
  Object.assign(lastCompaction, {
    generation: compaction.generation,
    throughSeq: compaction.throughSeq,
    at: performance.now(),
  });
  sendEditorEvent('saved', { pendingSync: true });
  return true;
}

function wasSentJustNow({ generation, throughSeq, body }: CrashJournalCompaction): boolean {
  return (
    generation === lastCompaction.generation &&
    throughSeq > lastCompaction.throughSeq &&
    body.length > LARGE_NOTE_COMPACT_CHARS &&
    performance.now() - lastCompaction.at < LARGE_NOTE_COMPACT_INTERVAL_MS
  );
}

/** Resolves when the whole note as it is now is stored in the app. */
export async function flushDurableNote(): Promise<void> {
  clearTimeout(deferredFlush);
  deferredFlush = undefined;
  const handle = readyHandle();
  await handle.flushCrashJournal();
  const { generation, sequence } = confirmed;
  if (generation === '') throw new Error('durable_base_unavailable');
  const compaction = { generation, throughSeq: sequence, body: handle.getDocumentMarkdown() };
  const editorDocument = editorDocumentOf(handle.view.state.doc);
  await compactDurableNote({ ...compaction, editorDocument }, true);
}

function requestDurableReceipt(kind: 'compact', payload: Readonly<Record<string, unknown>>): Promise<true> {
  requests += 1;
  const requestId = requests;
  return new Promise((resolve, reject) => {
    receipts.set(requestId, { resolve, reject });
    postToApp(envelopeOf(kind, payload, requestId));
    setTimeout(
      () => settleReceipt(requestId, { ok: false, error: 'durable_receipt_timeout' }),
      DURABLE_RECEIPT_TIMEOUT_MS,
    );
  });
}

/** A receipt that nobody waits for any more is ignored. */
export function settleReceipt(requestId: number, receipt: DurableReceipt): void {
  const waiting = receipts.get(requestId);
  if (!waiting) return;
  receipts.delete(requestId);
  if (receipt.ok) {
    noteDurableReceipt(receipt);
    waiting.resolve(true);
  } else {
    reportEditorError(receipt.error, true);
    waiting.reject(new Error(receipt.error));
  }
}

function noteDurableReceipt({ generation, txSeq = 0, revision = 0 }: DurableReceipt): void {
  raiseRevision(revision);
  if (!generation) return;
  confirmed.sequence = generation === confirmed.generation ? Math.max(confirmed.sequence, txSeq) : txSeq;
  confirmed.generation = generation;
}

export function handleJournalReplay(result: CrashJournalReplayResult): void {
  if ('error' in result) {
    if (!hasReportedReplay) sendEditorEvent('replayFailed', { message: result.error });
    hasReportedReplay = true;
    return;
  }
  confirmed.generation = result.generation;
  confirmed.sequence = result.throughSeq;
}
