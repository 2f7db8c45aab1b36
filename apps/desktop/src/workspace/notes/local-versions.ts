/**
 * Versions of notes that lie on this device, from a time when the cloud kept none. They are shown with the others and can be
 * restored; no new ones are made.
 */
import { fieldsOf, isRecord, listOf, type UnknownRecord } from '@/domain/unknown-value';
import { accountRecord, storedTextOf } from '@/foundation/account/account-record';
import { recordId } from '@/foundation/cloud/backend/row-values';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';

const STORAGE_KEY = 'quenvarlis-document-versions-fallback-v1';

/** By note. What isn't an object is damaged. */
const record = accountRecord<unknown>({ key: STORAGE_KEY, read: (stored = {}) => stored });

/** The versions of a note on this device, in the form of the backend's records. */
export function localVersionsOf(documentId: string): UnknownRecord[] {
  const versions = record.get();
  if (!isRecord(versions)) setAside(versions);
  const own = isRecord(versions) && Object.hasOwn(versions, documentId) ? versions[documentId] : [];
  return listOf(own).filter(isRecord);
}

export function localVersion(documentId: string, versionId: string): UnknownRecord | undefined {
  return localVersionsOf(documentId).find((version) => recordId(version) === versionId);
}

/** The icon that the note had in this version. */
export function versionIcon(version: UnknownRecord): unknown {
  return fieldsOf(fieldsOf(version['snapshotJson'])['document'])['icon'];
}

/** Once: the damaged text is moved, not copied, or each look at a note's history would leave another copy. */
function setAside(damaged: unknown): void {
  tryStorage(() => {
    localStorage.setItem(`${STORAGE_KEY}.corrupt-${Date.now()}`, storedTextOf(damaged));
    record.set(null);
  });
  const failure = new Error(
    'Local document versions were corrupt and could not be parsed; the raw value was backed up.',
  );
  reportError('documents.localVersions.parse', failure);
}
