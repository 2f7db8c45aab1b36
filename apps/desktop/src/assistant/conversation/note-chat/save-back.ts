/** Sends what another copy lacks once, however many callers find out that it does. */
import type { SaveBackCandidate } from './merge-states';
import { getAssistantStorageUserId } from './storage-keys';

interface Reservation {
  readonly token: symbol;
  /** It was sent, and not only reserved. */
  readonly confirmed: boolean;
}

const MOST_RESERVATIONS = 200;

const reservations = new Map<string, Reservation>();
const listeners = new Set<() => void>();

function keysOf(noteId: string, candidates: readonly SaveBackCandidate[]): string[] {
  const keys = candidates.map(({ sessionId, messageId, text, fetchedText }) =>
    JSON.stringify([getAssistantStorageUserId(), noteId, sessionId, messageId, text, fetchedText]),
  );
  return [...new Set(keys)];
}

/** Gives the function that tells how it went, or null when others send all of it already. */
export function reserveAssistantSaveBack(
  noteId: string,
  candidates: readonly SaveBackCandidate[],
): ((ok: boolean) => void) | null {
  const keys = keysOf(noteId, candidates);
  const free = keys.filter((key) => !reservations.has(key));
  if (keys.length > 0 && free.length === 0) return null;
  const token = Symbol('save back');
  for (const key of free) reservations.set(key, { token, confirmed: false });
  for (const oldest of reservations.keys()) {
    if (reservations.size <= MOST_RESERVATIONS) break;
    reservations.delete(oldest);
  }
  return (ok) => {
    for (const key of free) {
      if (reservations.get(key)?.token !== token) continue;
      if (ok) reservations.set(key, { token, confirmed: true });
      else reservations.delete(key);
    }
    for (const listener of listeners) listener();
  };
}

/** Whether the cloud has all of these already. For the panel of a conversation. */
export function assistantSaveBackConfirmed(noteId: string, candidates: readonly SaveBackCandidate[]): boolean {
  return candidates.length > 0 && keysOf(noteId, candidates).every((key) => reservations.get(key)?.confirmed);
}

/** Tells when something was sent, or failed. For the panel of a conversation. Gives the function that ends it. */
export function onAssistantSaveBackSettled(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
