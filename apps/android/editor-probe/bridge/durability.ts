/**
 * Makes edits durable in the app. An edit's steps go there in a synchronous request, so they are stored before the next
 * key counts; whole notes go there in the background and are durable when their receipt comes. No failure here takes an
 * edit back: the editor goes on, and sends the whole note until the app takes it.
 */
import type {
  CrashJournalCompaction,
  CrashJournalReplayResult,
  CrashJournalTransaction,
} from '@/editor/journal/contract';
import { editorDocumentJson, editorDocumentOf } from '@/editor/journal/document-json';
import { storedNote } from '../page/note-text';
import { page, readyHandle } from '../page/state';
import { clearDeliveryReports, hasDeliveryReports, withDeliveryReports } from './deliveries';
import { envelopeOf, postToApp } from './envelope';
import { reportEditorError, sendEditorEvent } from './events';
import { afterReceipt, type DurableReceipt, readReceipt } from './receipts';

const LARGE_NOTE_COMPACT_CHARS = 200_000;
const LARGE_NOTE_COMPACT_INTERVAL_MS = 5_000;
const DURABLE_RECEIPT_TIMEOUT_MS = 15_000;

const receipts = new Map<unknown, { resolve: () => void; reject: (failure: Error) => void }>();
/** The last one that the app confirmed. */
const lastCompaction = { generation: '', throughSeq: -1, body: '', title: '', at: 0 };
let requests = 0;
let changes = 0;
let deferredFlush: ReturnType<typeof setTimeout> | undefined;
let hasReportedReplay = false;

/** Called with each change notification of the editor. */
export function noteChanged(): void {
  changes += 1;
  sendEditorEvent('changed');
}

export function appendDurableTransaction(transaction: CrashJournalTransaction): boolean {
  const { generation, txSeq } = transaction;
  const payload = withDeliveryReports(transaction);
  try {
    const receipt = sendAppend(payload);
    const isOurs = receipt.ok && receipt.generation === generation && receipt.txSeq === txSeq;
    if (!isOurs) throw new Error('durable_receipt_mismatch');
    noteDurableReceipt(receipt);
  } catch (failure) {
    // The number is spent all the same: the app may have stored the steps although its answer was lost.
    noteDurableReceipt({ ok: false, generation, txSeq });
    reportEditorError(failure, true);
    return false;
  }
  clearDeliveryReports(payload);
  sendEditorEvent('saved', { pendingSync: true });
  return true;
}

function sendAppend(payload: object): DurableReceipt {
  const request = new XMLHttpRequest();
  request.open('GET', `/journal/append?message=${encodeURIComponent(envelopeOf('append', payload))}`, false);
  try {
    request.send();
  } catch {
    // No status then. The browser's own message names the address, and with it the edit.
  }
  if (request.status !== 200) throw new Error('durable_append_rejected');
  return readReceipt(JSON.parse(request.responseText));
}

/**
 * Sends the whole note. Answers nothing when a long note was sent only just before: then one flush follows later, for all
 * that was typed meanwhile.
 */
export async function compactDurableNote(
  compaction: CrashJournalCompaction,
  isForced = false,
): Promise<true | undefined> {
  const changesBefore = changes;
  await Promise.resolve();
  // The editor calls its change listener in the same turn in which it hands over a compaction of that change.
  const followsChange = changes !== changesBefore;
  if (!isForced && followsChange && wasSentJustNow(compaction)) {
    deferredFlush ??= setTimeout(() => {
      deferredFlush = undefined;
      // Who types on meanwhile gets the next one. A flush would wait for these words, and send it all again.
      void page.handle?.flushCrashJournal();
    }, LARGE_NOTE_COMPACT_INTERVAL_MS);
    return undefined;
  }

  const { title } = page;
  const { body, editorDocument, ...journal } = compaction;
  const stored = storedNote(body, editorDocument);
  const payload = withDeliveryReports({
    ...journal,
    body: stored.text,
    editorDocumentJson: editorDocumentJson(stored.editorDocument),
    title,
  });
  await requestDurableReceipt(payload);
  clearDeliveryReports(payload);
  const { generation, throughSeq } = compaction;
  Object.assign(lastCompaction, { generation, throughSeq, body, title, at: performance.now() });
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
  const startedAt = performance.now();
  await handle.flushCrashJournal();
  const { generation, sequence: throughSeq } = page.durable;
  if (generation === '') throw new Error('durable_base_unavailable');
  const body = handle.getDocumentMarkdown();
  if (wasStoredSince(startedAt, { generation, throughSeq, body })) return;
  const editorDocument = editorDocumentOf(handle.view.state.doc);
  await compactDurableNote({ generation, throughSeq, body, editorDocument }, true);
}

/** Whether the journal has just sent all that the app is to know. A long note takes megabytes each time. */
function wasStoredSince(time: number, note: Omit<CrashJournalCompaction, 'editorDocument'>): boolean {
  return (
    lastCompaction.at >= time &&
    note.generation === lastCompaction.generation &&
    note.throughSeq === lastCompaction.throughSeq &&
    note.body === lastCompaction.body &&
    page.title === lastCompaction.title &&
    !hasDeliveryReports()
  );
}

function requestDurableReceipt(payload: object): Promise<void> {
  requests += 1;
  const requestId = requests;
  return new Promise((resolve, reject) => {
    receipts.set(requestId, { resolve, reject });
    postToApp(envelopeOf('compact', payload, requestId));
    setTimeout(
      () => settleReceipt(requestId, { ok: false, error: 'durable_receipt_timeout' }),
      DURABLE_RECEIPT_TIMEOUT_MS,
    );
  });
}

/** A receipt that nobody waits for any more is ignored. */
export function settleReceipt(requestId: unknown, receipt: DurableReceipt): void {
  const waiting = receipts.get(requestId);
  if (!waiting) return;
  receipts.delete(requestId);
  if (receipt.ok) {
    noteDurableReceipt(receipt);
    waiting.resolve();
    return;
  }
  const refusal = new Error(receipt.error);
  reportEditorError(refusal, true);
  waiting.reject(refusal);
}

function noteDurableReceipt(receipt: DurableReceipt): void {
  page.durable = afterReceipt(page.durable, receipt);
}

export function handleJournalReplay(result: CrashJournalReplayResult): void {
  if ('error' in result) {
    if (!hasReportedReplay) sendEditorEvent('replayFailed', { message: result.error });
    hasReportedReplay = true;
    return;
  }
  const { generation, throughSeq: sequence } = result;
  page.durable = { ...page.durable, generation, sequence };
}
