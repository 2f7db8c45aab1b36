/**
 * Where unsent edits lie on this device, for all windows together. A record changes under a lock and within one
 * transaction, so no window's edit drives out another's, and a write counts only once it is on disk. Where the disk is full, this
 * window goes on with the record alone, so that the words still reach the cloud.
 */
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { isRecord, parseRecord } from '@/domain/unknown-value';
import type { EntityDraftRecord } from './draft-record';

/** This window, as long as its page lives. */
export const DRAFTS_WINDOW_ID = crypto.randomUUID();

/** Tells this window that a record changed, here or in another window. Its detail is the draft key. */
export const DRAFTS_CHANGED_EVENT = 'quenvarlis:desired-changed';

const STORE = 'desired';

/** Runs the work while no other window holds the same lock. */
export async function withDraftLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  // Browsers offer none to pages that came over an open line.
  const locks: LockManager | undefined = navigator.locks;
  if (!locks) throw new Error(translateNow('draftState.noLocks'));
  return locks.request(`quenvarlis:${name}`, work);
}

export async function readDraftRecord(key: string): Promise<EntityDraftRecord> {
  const database = await openDrafts();
  const stored = await resultOf(
    database,
    STORE,
    'draftState.readFailed',
    (store): IDBRequest<EntityDraftRecord | undefined> => store.get(key),
  );
  return latestOf(key, stored);
}

/** All records whose keys begin with the prefix, by their keys. */
export async function readDraftRecords(prefix: string): Promise<ReadonlyMap<string, EntityDraftRecord>> {
  const database = await openDrafts();
  let keys: IDBRequest<IDBValidKey[]> | undefined;
  const records = await resultOf(
    database,
    STORE,
    'draftState.readManyFailed',
    (store): IDBRequest<EntityDraftRecord[]> => {
      keys = store.getAllKeys(rangeOf(prefix));
      return store.getAll(rangeOf(prefix));
    },
  );
  const names = keys?.result.map(String) ?? [];
  const stored = new Map(records.map((record, index) => [names[index] ?? '', record]));
  return new Map([...names, ...unstoredKeys(prefix)].map((key) => [key, latestOf(key, stored.get(key))]));
}

const rangeOf = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

/** All keys that begin with the prefix. */
export async function listDraftKeys(prefix: string): Promise<string[]> {
  const database = await openDrafts();
  const keys = await resultOf(database, STORE, 'draftState.readManyFailed', (store) =>
    store.getAllKeys(rangeOf(prefix)),
  );
  return [...new Set([...keys.map(String), ...unstoredKeys(prefix)])];
}

/**
 * Changes one record in place and gives what `mutate` returned, once the change is on disk. `mutate` can't wait for
 * anything: it runs within the transaction. When it throws, the record stays as it was.
 */
export function updateDraftRecord<Result>(key: string, mutate: (record: EntityDraftRecord) => Result): Promise<Result> {
  return withDraftLock(`draft:${key}`, async () => {
    const { result, record } = await writeRecord(await openDrafts(), key, mutate);
    hearWritten(key, record);
    announce(key);
    return result;
  });
}

interface Written<Result> {
  readonly result: Result;
  readonly record: EntityDraftRecord;
}

function writeRecord<Result>(
  database: IDBDatabase,
  key: string,
  mutate: (record: EntityDraftRecord) => Result,
): Promise<Written<Result>> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(STORE, 'readwrite', { durability: 'strict' });
    let outcome: Written<Result> | { readonly failure: unknown } | undefined;
    let onDisk: number | undefined;
    const store = transaction.objectStore(STORE);
    const stored: IDBRequest<EntityDraftRecord | undefined> = store.get(key);
    stored.onsuccess = () => {
      try {
        onDisk = stored.result?.version;
        const record = latestOf(key, stored.result);
        const version = (record.version ?? 0) + 1;
        const result = mutate(record);
        const written = { ...record, version };
        outcome = { result, record: written };
        store.put(written, key);
      } catch (failure) {
        reportError('entity.desired.storage', failure);
        outcome = { failure };
        transaction.abort();
      }
    };
    transaction.oncomplete = () => {
      unstored.delete(key);
      if (outcome && 'result' in outcome) resolve(outcome);
    };
    transaction.onabort = () => {
      if (outcome && 'result' in outcome && transaction.error?.name === 'QuotaExceededError') {
        if (unstored.size === 0) tellFull(transaction.error);
        unstored.set(key, { record: outcome.record, onDisk });
        return resolve(outcome);
      }
      const failure = outcome && 'failure' in outcome ? outcome.failure : transaction.error;
      reject(failure ?? new Error(translateNow('draftState.keepFailed')));
    };
  });
}

// What found no room

/** By key, with the version that the disk has. */
const unstored = new Map<string, { readonly record: EntityDraftRecord; readonly onDisk: number | undefined }>();

/** The records that only this window has. */
export function unstoredKeys(prefix = ''): string[] {
  return [...unstored.keys()].filter((key) => key.startsWith(prefix));
}

export function unstoredRecord(key: string): EntityDraftRecord | undefined {
  return unstored.get(key)?.record;
}

function latestOf(key: string, stored: EntityDraftRecord | undefined): EntityDraftRecord {
  const own = unstored.get(key);
  if (!own) return stored ?? firstRecord(key);
  const record = structuredClone(own.record);
  // Another window has found room since.
  if (!stored || stored.version === own.onDisk) return record;
  const version = Math.max(stored.version ?? 0, record.version ?? 0);
  return { ...record, version, channels: { ...stored.channels, ...record.channels } };
}

function tellFull(failure: unknown): void {
  reportError('entity.desired.full', failure, { message: translateNow('draftState.noRoom') });
}

/** Earlier versions kept the record in local storage. It is only read there. */
function firstRecord(key: string): EntityDraftRecord {
  const legacy = parseRecord(localStorage.getItem(`${key}:state`) ?? '');
  const isDraft = legacy && isRecord(legacy['channels']) && typeof legacy['counter'] === 'number';
  return isDraft ? (legacy as unknown as EntityDraftRecord) : { counter: 0, windowId: DRAFTS_WINDOW_ID, channels: {} };
}

/** Hears of each record that was written on this device; of one that this window wrote, before the writer does. */
let hearWritten: (key: string, record: EntityDraftRecord) => void = () => undefined;

export function registerDraftReader(reader: typeof hearWritten): void {
  hearWritten = reader;
}

// Windows tell each other

const otherWindows = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('quenvarlis:local-drafts');
otherWindows?.addEventListener('message', ({ data: key }) => {
  tellWindow(key);
  // Who shows what another window wants can do without it.
  if (typeof key === 'string')
    readDraftRecord(key).then(
      (record) => hearWritten(key, record),
      () => undefined,
    );
});

function announce(key: string): void {
  try {
    otherWindows?.postMessage(key);
    tellWindow(key);
  } catch (error) {
    reportError('entity.desired.notify', error);
  }
}

function tellWindow(key: unknown): void {
  window.dispatchEvent(new CustomEvent(DRAFTS_CHANGED_EVENT, { detail: key }));
}

// The database

let opening: Promise<IDBDatabase> | null = null;

/** One connection for the whole page. A window with a newer version may close it; the next call opens another. */
export function openDrafts(): Promise<IDBDatabase> {
  opening ??= openDatabase().catch((error: unknown) => {
    opening = null;
    throw error;
  });
  return opening;
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('quenvarlis-entity-edits', 3);
    request.onupgradeneeded = () => {
      if (!request.result.objectStoreNames.contains(STORE)) request.result.createObjectStore(STORE);
    };
    let isGivenUp = false;
    request.onblocked = () => {
      isGivenUp = true;
      const failure = new Error(translateNow('draftState.closeOtherWindows'));
      reportError('entity.desired.upgrade', failure);
      reject(failure);
    };
    request.onerror = () => reject(request.error ?? new Error(translateNow('draftState.openFailed')));
    request.onsuccess = () => {
      const database = request.result;
      if (isGivenUp) return database.close();
      const forget = () => {
        opening = null;
      };
      database.onclose = forget;
      database.onversionchange = () => {
        database.close();
        forget();
      };
      resolve(database);
    };
  });
}

/** The result of one request on a store, after its transaction has ended. */
export function resultOf<Result>(
  database: IDBDatabase,
  store: string,
  failureKey: TextKey,
  ask: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(store, 'readonly');
    const request = ask(transaction.objectStore(store));
    transaction.oncomplete = () => resolve(request.result);
    transaction.onabort = () => reject(transaction.error ?? new Error(translateNow(failureKey)));
  });
}
