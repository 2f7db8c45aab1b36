/** Where the clipboard's history survives a restart. Each account has its own. */
import { listOf } from '@/domain/unknown-value';
import { accountRecord, storedTextOf } from '@/foundation/account/account-record';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { tryStorage } from '@/foundation/storage/try-storage';
import { type ClipboardEntry, MOST_ENTRIES, readClipboardEntry } from './clipboard-entries';

const CLIPBOARD_HISTORY_KEY = 'quenvarlis-clipboard-history-v1';

export const entriesRecord = accountRecord<unknown>({ key: CLIPBOARD_HISTORY_KEY, read: (stored = []) => stored });

const READ_CONTEXT = 'clipboard.history.read';

/** Keeps what is whole of a damaged list, and the damaged text beside it. Fails when that can't be done. */
export function readClipboardEntries(): readonly ClipboardEntry[] {
  if (!hasStorage()) return [];
  const stored = entriesRecord.get();
  const list = listOf(stored);
  const entries = list.flatMap((entry) => readClipboardEntry(entry) ?? []).slice(0, MOST_ENTRIES);
  if (Array.isArray(stored) && entries.length === list.length) return entries;

  try {
    localStorage.setItem(`${CLIPBOARD_HISTORY_KEY}:corrupt:${Date.now()}`, storedTextOf(stored));
    writeClipboardEntries(entries);
  } catch (cause) {
    const failure = new PersonFacingError(translateNow('clipHistory.readFailed'), undefined, { cause });
    reportError(READ_CONTEXT, failure);
    throw failure;
  }
  reportError(READ_CONTEXT, new PersonFacingError(translateNow('clipHistory.partlyDamaged')));
  return entries;
}

export function writeClipboardEntries(entries: readonly ClipboardEntry[]): void {
  if (!hasStorage()) throw new PersonFacingError(translateNow('clipHistory.storageUnavailable'));
  entriesRecord.store(entries);
}

/** False also where the browser keeps the page from it. */
function hasStorage(): boolean {
  return Boolean(tryStorage(() => localStorage));
}
