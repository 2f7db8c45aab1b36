/**
 * What this device knows of a conversation that another copy of it may not: replies of which only a part has come, and messages that
 * the person took away. Of both the latest are kept.
 */
import { fieldsOf, oneOf, parseRecord, textsOf } from '@/domain/unknown-value';
import { INCOMPLETE_REASONS, type IncompleteReason } from './assistant-state';
import { reportingFailure } from './storage-failures';
import { syncGuardKey } from './storage-keys';

export interface AssistantSyncGuard {
  /** By message. */
  readonly pending: Readonly<Record<string, PendingReply>>;
  readonly tombstones: readonly string[];
}

export interface PendingReply {
  readonly text: string;
  /** Why it stopped. */
  readonly reason?: IncompleteReason;
}

const MOST_PENDING = 20;
const MOST_TOMBSTONES = 200;

export function normalizeSyncGuard(value: unknown): AssistantSyncGuard {
  const { pending, tombstones } = fieldsOf(value);
  const replies = Object.entries(fieldsOf(pending)).flatMap(([id, entry]): [string, PendingReply][] => {
    const { text, reason } = fieldsOf(entry);
    const known = oneOf([undefined, ...INCOMPLETE_REASONS], reason, undefined);
    return id !== '' && typeof text === 'string' ? [[id, { text, ...(known && { reason: known }) }]] : [];
  });
  const ids = new Set(textsOf(tombstones).filter((id) => id !== ''));
  return { pending: Object.fromEntries(replies.slice(-MOST_PENDING)), tombstones: [...ids].slice(-MOST_TOMBSTONES) };
}

export function loadAssistantSyncGuard(noteId: string): AssistantSyncGuard {
  return reportingFailure('assistant.syncGuard.load', () => read(noteId)) ?? normalizeSyncGuard(null);
}

export function saveAssistantSyncGuard(noteId: string, guard: AssistantSyncGuard): void {
  reportingFailure('assistant.syncGuard.save', () => write(noteId, guard));
}

/** One that can't be read is written anew with the next change. */
function read(noteId: string): AssistantSyncGuard {
  return normalizeSyncGuard(parseRecord(localStorage.getItem(syncGuardKey(noteId)) ?? ''));
}

function write(noteId: string, guard: AssistantSyncGuard): void {
  localStorage.setItem(syncGuardKey(noteId), JSON.stringify(normalizeSyncGuard(guard)));
}

function change(step: string, noteId: string, rule: (guard: AssistantSyncGuard) => AssistantSyncGuard): void {
  if (noteId === '') return;
  reportingFailure(`assistant.syncGuard.${step}`, () => {
    const before = read(noteId);
    const after = rule(before);
    if (after !== before) write(noteId, after);
  });
}

export function recordAssistantPendingPartial(
  noteId: string,
  messageId: string,
  text: string,
  reason?: IncompleteReason,
): void {
  change('record', noteId, (guard) => {
    if (messageId === '' || guard.tombstones.includes(messageId)) return guard;
    // Put last, as the latest one.
    const { [messageId]: _, ...others } = guard.pending;
    return { ...guard, pending: { ...others, [messageId]: { text, ...(reason && { reason }) } } };
  });
}

/** The reply was continued. */
export function clearAssistantPendingMarker(noteId: string, messageId: string): void {
  change('clear', noteId, (guard) => {
    const reply = Object.hasOwn(guard.pending, messageId) ? guard.pending[messageId] : undefined;
    if (!reply?.reason) return guard;
    return { ...guard, pending: { ...guard.pending, [messageId]: { text: reply.text } } };
  });
}

export function recordAssistantMessageTombstone(noteId: string, messageId: string): void {
  change('tombstone', noteId, (guard) => {
    if (messageId === '') return guard;
    const { [messageId]: _, ...pending } = guard.pending;
    return { pending, tombstones: [...guard.tombstones.filter((id) => id !== messageId), messageId] };
  });
}

/** Forgets the messages taken away that no copy holds any more. For the panel of a conversation. */
export function pruneAssistantTombstones(noteId: string, keepIds: ReadonlySet<string>): void {
  change('prune', noteId, (guard) => {
    const tombstones = guard.tombstones.filter((id) => keepIds.has(id));
    return tombstones.length === guard.tombstones.length ? guard : { ...guard, tombstones };
  });
}
