/** Where in their notes a person was last, so that the next start leads back there. */
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { isLocalFolderId } from './folder-ids';

export type NotesLastPlace =
  | { readonly v: 1; readonly kind: 'list'; readonly folderId: string | null }
  | { readonly v: 1; readonly kind: 'note'; readonly docId: string; readonly folderId: string | null };

const lastPlace = accountRecord({ key: 'quenvarlis-notes-last-place', read: readPlace });

export function loadNotesLastPlace(): NotesLastPlace | null {
  return lastPlace.get();
}

function readPlace(stored: unknown): NotesLastPlace | null {
  const { v, kind, docId, folderId: storedFolder } = fieldsOf(stored);
  const folderId = nonEmptyTextOr(storedFolder, '') || null;
  if (v !== 1 || (storedFolder !== null && folderId === null)) return null;
  // Nobody knows what became of a folder that was still being made.
  const place = { v, folderId: isLocalFolderId(folderId) ? null : folderId } as const;
  if (kind === 'list') return { ...place, kind };
  return kind === 'note' && typeof docId === 'string' && docId !== '' ? { ...place, kind, docId } : null;
}

export function saveNotesLastPlace(place: NotesLastPlace): void {
  lastPlace.set(place);
}

/** A note that is open stays so. */
export function saveFolderOfLastPlace(folderId: string | null): void {
  const place = loadNotesLastPlace();
  saveNotesLastPlace(place?.kind === 'note' ? { ...place, folderId } : { v: 1, kind: 'list', folderId });
}
