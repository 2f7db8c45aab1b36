/**
 * Versions of notes that lie on this device, from a time when the cloud kept none. They are shown with the others and can be
 * restored; no new ones are made.
 */
import { fieldsOf, isRecord, parseRecord, type UnknownRecord } from '@/domain/unknown-value';
import { readAccountLocal, writeAccountLocal } from '@/foundation/account/account-local';
import { recordId } from '@/foundation/cloud/backend/row-values';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';

const STORAGE_KEY = 'quenvarlis-document-versions-fallback-v1';

/** In the form of the backend's records. */
export function localVersionsOf(documentId: string): UnknownRecord[] {
  const text = tryStorage(() => readAccountLocal(STORAGE_KEY));
  if (!text) return [];
  const versions = parseRecord(text);
  if (!versions) setAside(text);
  const own = versions && Object.hasOwn(versions, documentId) ? versions[documentId] : [];
  return Array.isArray(own) ? own.filter(isRecord) : [];
}

export function localVersion(documentId: string, versionId: string): UnknownRecord | undefined {
  return localVersionsOf(documentId).find((version) => recordId(version) === versionId);
}

/** The icon that the note had in this version. */
export function versionIcon(version: UnknownRecord): unknown {
  return fieldsOf(fieldsOf(version['snapshotJson'])['document'])['icon'];
}

/** Once: the damaged text is moved, not copied, or each look at a note's history would leave another copy. */
function setAside(text: string): void {
  tryStorage(() => {
    localStorage.setItem(`${STORAGE_KEY}.corrupt-${Date.now()}`, text);
    writeAccountLocal(STORAGE_KEY, null);
  });
  const failure = new Error(
    'Local document versions were corrupt and could not be parsed; the raw value was backed up.',
  );
  reportError('documents.localVersions.parse', failure);
}
