/**
 * The files of chats, kept on this device: what is known of each, and its bytes apart from that, so that a list never loads them.
 * Without a database they live as long as the page.
 */
import { bytesFrom } from '@/domain/unknown-value';
import type { AttachmentKind } from './attachment-kind';

export interface AttachmentRecord {
  readonly id: string;
  readonly chatKey: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly kind: AttachmentKind;
  readonly status: 'ready' | 'extracting' | 'error';
  /** Why no text could be read from it, for the person. */
  readonly error: string | null;
  /** Of pictures, as a data URL. */
  readonly thumbnail: string | null;
  readonly createdAt: string;
  readonly extractedChars: number;
  /** How its text was read. */
  readonly extractedBy: string | null;
  readonly extractedText: string | null;
  /** The action that made it. */
  readonly generatedBy?: string;
  readonly sentWith?: unknown;
  /** Missing for what somebody attached who wasn't signed in. */
  readonly ownerId?: string;
}

export type AssistantAttachment = AttachmentRecord & { readonly bytes: Uint8Array<ArrayBuffer> };

export type AttachmentMeta = Omit<AttachmentRecord, 'extractedText'>;

interface AttachmentStore {
  put(attachment: AssistantAttachment): Promise<void>;
  get(id: string): Promise<AssistantAttachment | null>;
  /** Changes what is known of a file that is still there; null when it isn't. */
  change(id: string, changes: Partial<AttachmentRecord>): Promise<AttachmentRecord | null>;
  /** The oldest first. */
  listMeta(chatKey: string): Promise<AttachmentMeta[]>;
  listAllMeta(): Promise<AttachmentMeta[]>;
  /** Those whose bytes are here. */
  presentIds(ids: readonly string[]): Promise<Set<string>>;
  remove(id: string): Promise<void>;
  /** Gives all files of one chat to another. */
  moveChat(from: string, to: string): Promise<void>;
}

export const currentAttachmentStore: AttachmentStore =
  typeof indexedDB === 'undefined' ? createMemoryAttachmentStore() : createDatabaseStore();

function metaOf(record: AttachmentRecord): AttachmentMeta {
  const { extractedText: _, ...meta } = record;
  return meta;
}

function listed(records: readonly AttachmentRecord[]): AttachmentMeta[] {
  return records.toSorted((a, b) => a.createdAt.localeCompare(b.createdAt)).map(metaOf);
}

// In the database

const DATABASE = 'quenvarlis-assistant-attachments';
const VERSION = 2;

function createDatabaseStore(): AttachmentStore {
  return {
    put({ bytes, ...record }) {
      return transact('readwrite', 'put', (meta, blobs) => {
        meta.put(record);
        blobs.put({ id: record.id, bytes });
        return () => undefined;
      });
    },
    get(id) {
      return transact('readonly', 'get', (meta, blobs) => {
        const record = meta.get(id);
        const blob = blobs.get(id);
        return () => {
          const bytes = bytesFrom(blob.result?.bytes);
          return record.result?.id && bytes ? { ...record.result, bytes } : null;
        };
      });
    },
    change(id, changes) {
      return transact('readwrite', 'put', (meta) => {
        let changed: AttachmentRecord | null = null;
        const record = meta.get(id);
        record.onsuccess = () => {
          if (!record.result) return;
          changed = { ...record.result, ...changes, id };
          meta.put(changed);
        };
        return () => changed;
      });
    },
    listMeta(chatKey) {
      return transact('readonly', 'list', (meta) => {
        const records: IDBRequest<AttachmentRecord[]> = meta.index('by-chat').getAll(chatKey);
        return () => listed(records.result);
      });
    },
    listAllMeta() {
      return transact('readonly', 'list', (meta) => {
        const records: IDBRequest<AttachmentRecord[]> = meta.getAll();
        return () => records.result.map(metaOf);
      });
    },
    presentIds(ids) {
      return transact('readonly', 'count', (_, blobs) => {
        const counts = ids.map((id) => ({ id, request: blobs.count(id) }));
        return () => new Set(counts.filter(({ request }) => request.result > 0).map(({ id }) => id));
      });
    },
    moveChat(from, to) {
      return transact('readwrite', 'put', (meta) => {
        const records: IDBRequest<AttachmentRecord[]> = meta.index('by-chat').getAll(from);
        records.onsuccess = () => {
          for (const record of records.result) meta.put({ ...record, chatKey: to });
        };
        return () => undefined;
      });
    },
    remove(id) {
      return transact('readwrite', 'delete', (meta, blobs) => {
        meta.delete(id);
        blobs.delete(id);
        return () => undefined;
      });
    },
  };
}

/** `begin` makes the requests and gives what reads their results, once all of them are done. */
async function transact<Result>(
  mode: IDBTransactionMode,
  what: string,
  begin: (meta: IDBObjectStore, blobs: IDBObjectStore) => () => Result,
): Promise<Result> {
  const database = await openDatabase();
  try {
    return await new Promise((resolve, reject) => {
      const transaction = database.transaction(['meta', 'blobs'], mode);
      const read = begin(transaction.objectStore('meta'), transaction.objectStore('blobs'));
      transaction.oncomplete = () => resolve(read());
      transaction.onabort = () => reject(transaction.error ?? new Error(`indexedDB ${what} failed`));
    });
  } finally {
    database.close();
  }
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, VERSION);
    request.onupgradeneeded = () => upgrade(request.result, request.transaction);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('indexedDB open failed'));
  });
}

/** The first version kept each file as one record in "files". */
function upgrade(database: IDBDatabase, transaction: IDBTransaction | null): void {
  const has = (name: string) => database.objectStoreNames.contains(name);
  if (!has('meta')) database.createObjectStore('meta', { keyPath: 'id' }).createIndex('by-chat', 'chatKey');
  if (!has('blobs')) database.createObjectStore('blobs', { keyPath: 'id' });
  if (!transaction || !has('files')) return;
  const cursors = transaction.objectStore('files').openCursor();
  cursors.onsuccess = () => {
    const cursor = cursors.result;
    if (!cursor) return database.deleteObjectStore('files');
    const { bytes: stored, ...record } = cursor.value;
    const bytes = bytesFrom(stored);
    if (record.id && bytes) {
      transaction.objectStore('meta').put(record);
      transaction.objectStore('blobs').put({ id: record.id, bytes });
    }
    return cursor.continue();
  };
}

// In memory

function createMemoryAttachmentStore(): AttachmentStore {
  const records = new Map<string, AttachmentRecord>();
  const blobs = new Map<string, Uint8Array<ArrayBuffer>>();
  return {
    async put({ bytes, ...record }) {
      records.set(record.id, record);
      blobs.set(record.id, bytes.slice());
    },
    async get(id) {
      const [record, bytes] = [records.get(id), blobs.get(id)];
      return record && bytes ? { ...record, bytes: bytes.slice() } : null;
    },
    async change(id, changes) {
      const record = records.get(id);
      if (!record) return null;
      const changed = { ...record, ...changes, id };
      records.set(id, changed);
      return changed;
    },
    listMeta: async (chatKey) => listed([...records.values()].filter((record) => record.chatKey === chatKey)),
    listAllMeta: async () => [...records.values()].map(metaOf),
    presentIds: async (ids) => new Set(ids.filter((id) => blobs.has(id))),
    async moveChat(from, to) {
      for (const [id, record] of records) if (record.chatKey === from) records.set(id, { ...record, chatKey: to });
    },
    async remove(id) {
      records.delete(id);
      blobs.delete(id);
    },
  };
}
