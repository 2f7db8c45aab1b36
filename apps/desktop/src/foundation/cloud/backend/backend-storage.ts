/**
 * Uploads files into the backend's storage: a ticket, the bytes, and the commit that makes them the account's own. Says when
 * space runs out.
 */
import { fieldsOf, numberFrom } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { plainText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/foundation/i18n/translate';
import { backendMutation } from './backend-client';
import type { BackendFunctions } from './backend-functions';
import { rememberMediaSize } from './media-sizes';
import { StorageLimitError } from './storage-limit-error';

export interface StoredFile {
  readonly storageId: string;
  readonly url: string;
}

export async function uploadFileToBackendStorage(
  blob: Blob,
  contentType = blob.type || 'application/octet-stream',
  { signal }: { readonly signal?: AbortSignal } = {},
): Promise<StoredFile> {
  const stored = await uploadToBackendStorage(backendMutation, blob, contentType, signal);
  rememberMediaSize(stored.url, blob.size);
  return stored;
}

/** With the `mutation` of a captured session the file lands in the account that began the work. */
export async function uploadToBackendStorage(
  mutation: BackendFunctions['mutation'],
  blob: Blob,
  contentType: string,
  signal?: AbortSignal,
): Promise<StoredFile> {
  const { uploadUrl, ticketId } = await prepareUpload(mutation, blob.size);
  const headers = { 'Content-Type': contentType };
  const response = await fetch(String(uploadUrl), { method: 'POST', body: blob, headers, signal });
  if (!response.ok) throw new Error(`upload_http_${response.status}`);
  const storageId = String(fieldsOf(await response.json())['storageId']);

  const { url, storage, error } = fieldsOf(await mutation('files:commitUpload', { storageId, ticketId }));
  if (error) throw storageFailure(new Error(plainText(error)));
  warnWhenNearlyFull(fieldsOf(storage));
  return { storageId, url: String(url) };
}

/** Takes back a file that nothing refers to; false when it wasn't there. */
export async function discardUnusedBackendUpload(storageId: string): Promise<boolean> {
  return fieldsOf(await backendMutation('files:deleteOwnedUpload', { storageId }))['deleted'] === true;
}

async function prepareUpload(mutation: BackendFunctions['mutation'], sizeBytes: number) {
  try {
    return fieldsOf(await mutation('files:prepareUpload', { sizeBytes }));
  } catch (failure) {
    throw storageFailure(failure);
  }
}

function storageFailure(failure: unknown): unknown {
  const message = plainText(failure);
  if (message.includes('STORAGE_QUOTA_EXCEEDED'))
    return new StorageLimitError(translateNow('almacenamiento.error.full'));
  if (message.includes('STORAGE_FILE_TOO_LARGE')) {
    return new StorageLimitError(translateNow('almacenamiento.error.fileTooLarge'));
  }
  return failure;
}

let hasWarned = false;

/** Warns once, as long as the page lives, that the storage is nearly full. */
function warnWhenNearlyFull(storage: Readonly<Record<string, unknown>>): void {
  if (storage['warn'] !== true || storage['full'] === true || hasWarned) return;
  hasWarned = true;
  const used = (numberFrom(storage['used_bytes']) ?? 0) / Math.max(1, numberFrom(storage['limit_bytes']) ?? 0);
  const message = translateNow('almacenamiento.warn.title', { pct: Math.min(100, Math.round(used * 100)) });
  const detail = translateNow('almacenamiento.warn.body');
  useNotificationsStore.getState().push({ message, detail, context: 'storage' }, 'warning');
}
