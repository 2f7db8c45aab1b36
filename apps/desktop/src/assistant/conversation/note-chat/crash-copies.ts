/**
 * Second copies of what conversations keep in local storage. Chromium brings that to the disk up to a minute late, so a browser that
 * is killed loses the last words. A database has them there at once. Nobody waits for it, and without one there are no copies.
 */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';

const DATABASE = 'quenvarlis-assistant-crash-copies';
const STORE = 'copies';
/** Long after local storage has caught up. */
const KEPT_MS = 24 * 60 * 60 * 1_000;

/** By item of local storage: what waits for the write before it. */
const waiting = new Map<string, string | null>();
const writing = new Set<string>();

/** Takes each new value of an item; null for one that was removed. */
export function copyForCrash(item: string, text: string | null): void {
  waiting.set(item, text);
  if (!writing.has(item)) void writeAll(item);
}

async function writeAll(item: string): Promise<void> {
  writing.add(item);
  for (let text = waiting.get(item); text !== undefined; text = waiting.get(item)) {
    waiting.delete(item);
    const copy = text === null ? null : { text, at: Date.now() };
    await ask('readwrite', (copies) => (copy ? copies.put(copy, item) : copies.delete(item)));
  }
  writing.delete(item);
}

export async function readCrashCopy(item: string): Promise<string | null> {
  return textOrNull(fieldsOf(await ask('readonly', (copies) => copies.get(item)))['text']);
}

let database: Promise<IDBDatabase> | undefined;

/** Undefined when it fails. */
async function ask(
  mode: IDBTransactionMode,
  request: (copies: IDBObjectStore) => { readonly result: unknown },
): Promise<unknown> {
  try {
    database ??= openDatabase();
    const transaction = (await database).transaction(STORE, mode, { durability: 'relaxed' });
    const asked = request(transaction.objectStore(STORE));
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
    });
    return asked.result;
  } catch {
    database = undefined;
    return undefined;
  }
}

async function openDatabase(): Promise<IDBDatabase> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  const opened = await new Promise<IDBDatabase>((resolve, reject) => {
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error);
  });
  opened.onversionchange = () => opened.close();
  const cursors = opened.transaction(STORE, 'readwrite').objectStore(STORE).openCursor();
  cursors.onsuccess = () => {
    const cursor = cursors.result;
    if (!cursor) return;
    if (Number(fieldsOf(cursor.value)['at']) < Date.now() - KEPT_MS) cursor.delete();
    cursor.continue();
  };
  return opened;
}
