/** Keeps large text files on this device, for as long as the browser keeps anything. */
import { logErrorOnly } from '@/foundation/failures/report-error';
import type { TxtArtifact } from './artifact';

const TXT_ARTIFACTS_DB = 'quenvarlis-txt-artifacts';
const TXT_ARTIFACT_STORE = 'files';

/** Of this page. The only copy of a file that went to the cloud and found no room here. */
const known = new Map<string, TxtArtifact>();

/** Whether it will still be here after a restart. */
export async function rememberTxtArtifact(artifact: TxtArtifact): Promise<boolean> {
  try {
    await inStore('readwrite', (store) => store.put(artifact, artifact.id));
    known.set(artifact.id, artifact);
    return true;
  } catch (failure) {
    logErrorOnly('txt.import.idb', failure);
    return false;
  }
}

export function keepTxtArtifactForNow(artifact: TxtArtifact): void {
  known.set(artifact.id, artifact);
}

export function forgetTxtArtifact(id: string): void {
  known.delete(id);
}

export async function loadTxtArtifact(id: string): Promise<TxtArtifact | null> {
  const artifact = known.get(id) ?? (await readStored(id));
  if (artifact) known.set(id, artifact);
  return artifact;
}

async function readStored(id: string): Promise<TxtArtifact | null> {
  try {
    return ((await inStore('readonly', (store) => store.get(id))) as TxtArtifact | undefined) ?? null;
  } catch {
    // Without a database nothing was stored.
    return null;
  }
}

async function inStore<Result>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await openDatabase();
  try {
    return await new Promise((resolve, reject) => {
      const transaction = database.transaction(TXT_ARTIFACT_STORE, mode);
      const request = ask(transaction.objectStore(TXT_ARTIFACT_STORE));
      transaction.oncomplete = () => resolve(request.result);
      transaction.onabort = () => reject(transaction.error ?? new Error(`indexedDB ${mode} failed`));
    });
  } finally {
    database.close();
  }
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(TXT_ARTIFACTS_DB, 1);
    request.onupgradeneeded = () => void request.result.createObjectStore(TXT_ARTIFACT_STORE);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('indexedDB open failed'));
  });
}
