/**
 * Where a person's provider keys lie: encrypted in an indexed database, one entry for each account, each under a key of
 * its own that the browser never gives out. What can't be stored there stays in memory until the window closes, and the
 * change that brought it fails, so that the person can be told.
 */
import { type UnknownRecord, fieldsOf, trimmedText } from '@/domain/unknown-value';
import { isFirstAccount } from '@/foundation/account/account-local';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { BYOK_KEY_NAMES, type ByokKeyName } from './values/provider-keys';

export interface Secrets {
  /** For the external codex engine. */
  readonly codexApiKey: string;
  readonly byokKeys: Readonly<Partial<Record<ByokKeyName, string>>>;
}

type Owner = string | null;

const DATABASE = 'quenvarlis-secrets';
const ENTRIES = 'accounts';

const unstored = new Map<Owner, Secrets>();

export function canStoreSecrets(): boolean {
  return Boolean(globalThis.crypto?.subtle && globalThis.indexedDB && navigator.locks);
}

export async function readSecrets(owner: Owner): Promise<Secrets> {
  return unstored.get(owner) ?? (canStoreSecrets() ? alone(() => readEntry(owner)) : secretsIn({}));
}

export async function changeSecrets(owner: Owner, change: (secrets: Secrets) => Secrets): Promise<Secrets> {
  if (!canStoreSecrets()) {
    unstored.set(owner, change(unstored.get(owner) ?? secretsIn({})));
    throw new Error('This window has no protected storage.');
  }
  return alone(async () => {
    const changed = change(unstored.get(owner) ?? (await readEntry(owner)));
    unstored.set(owner, changed);
    await writeEntry(owner, changed);
    unstored.delete(owner);
    channel?.postMessage(null);
    return changed;
  });
}

let channel: BroadcastChannel | undefined;

/** Calls back when another window has stored keys. */
export function onSecretsChanged(listener: () => void): void {
  channel ??= new BroadcastChannel(DATABASE);
  channel.addEventListener('message', listener);
}

/** The well-formed keys among these fields. */
export function secretsIn(fields: UnknownRecord): Secrets {
  const byokKeys = fieldsOf(fields['byokKeys']);
  const keys = BYOK_KEY_NAMES.map((name) => [name, trimmedText(byokKeys[name])] as const);
  return {
    codexApiKey: trimmedText(fields['codexApiKey']),
    byokKeys: Object.fromEntries(keys.filter(([, key]) => key !== '')),
  };
}

/** One step at a time, in all windows: each reads what the one before it wrote. */
function alone<Result>(step: () => Promise<Result>): Promise<Result> {
  return navigator.locks.request(DATABASE, step);
}

// Entries

interface Entry {
  readonly key: CryptoKey;
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

const ALGORITHM = 'AES-GCM';

async function readEntry(owner: Owner): Promise<Secrets> {
  const entry = await findEntry(owner);
  if (!entry) return secretsIn({});
  const { key, iv, data } = entry;
  try {
    const text = new TextDecoder().decode(await crypto.subtle.decrypt({ name: ALGORITHM, iv }, key, data));
    return secretsIn(fieldsOf(JSON.parse(text)));
  } catch (error) {
    // Nobody can read this entry again, and it must not keep new keys from being stored.
    logErrorOnly('settings.providerKeys', error);
    return secretsIn({});
  }
}

async function writeEntry(owner: Owner, secrets: Secrets): Promise<void> {
  const key = await crypto.subtle.generateKey({ name: ALGORITHM, length: 256 }, false, ['encrypt', 'decrypt']);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const text = new TextEncoder().encode(JSON.stringify(secrets));
  const data = await crypto.subtle.encrypt({ name: ALGORITHM, iv }, key, text);
  await inEntries('readwrite', (entries) => entries.put({ key, iv, data } satisfies Entry, entryName(owner)));
}

async function findEntry(owner: Owner): Promise<Entry | undefined> {
  const own: Entry | undefined = await inEntries('readonly', (entries) => entries.get(entryName(owner)));
  if (own || owner === null || !isFirstAccount()) return own;
  // At the very first sign-in, keys from before it become the account's, like everything else.
  const earlier: Entry | undefined = await inEntries('readonly', (entries) => entries.get(entryName(null)));
  if (earlier) {
    await inEntries('readwrite', (entries) => {
      entries.put(earlier, entryName(owner));
      return entries.delete(entryName(null));
    });
  }
  return earlier;
}

function entryName(owner: Owner): string {
  return owner ?? 'signed-out';
}

/** Runs one request and waits until its transaction is complete: only then is a written entry safe. */
async function inEntries<Result>(
  mode: IDBTransactionMode,
  ask: (entries: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(ENTRIES);
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error);
  });
  try {
    const transaction = database.transaction(ENTRIES, mode);
    const request = ask(transaction.objectStore(ENTRIES));
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
    });
    return request.result;
  } finally {
    database.close();
  }
}
