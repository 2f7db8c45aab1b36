/** Where in their notes a person was last, so that the next start leads back there. */
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { isLocalFolderId } from './folder-ids';
import { readScoped, writeScoped } from './folder-prefs';

const LAST_PLACE_KEY = 'quenvarlis-notes-last-place';

export type NotesLastPlace =
  | { readonly v: 1; readonly kind: 'list'; readonly folderId: string | null }
  | { readonly v: 1; readonly kind: 'note'; readonly docId: string; readonly folderId: string | null };

export function loadNotesLastPlace(): NotesLastPlace | null {
  const { v, kind, docId, folderId: stored } = fieldsOf(readScoped(LAST_PLACE_KEY));
  const folderId = nonEmptyTextOr(stored, '') || null;
  if (v !== 1 || (stored !== null && folderId === null)) return null;
  // Nobody knows what became of a folder that was still being made.
  const place = { v, folderId: isLocalFolderId(folderId) ? null : folderId } as const;
  if (kind === 'list') return { ...place, kind };
  return kind === 'note' && typeof docId === 'string' && docId !== '' ? { ...place, kind, docId } : null;
}

export function saveNotesLastPlace(place: NotesLastPlace): void {
  writeScoped(LAST_PLACE_KEY, place);
}

/** A note that is open stays so. */
export function saveFolderOfLastPlace(folderId: string | null): void {
  const place = loadNotesLastPlace();
  saveNotesLastPlace(place?.kind === 'note' ? { ...place, folderId } : { v: 1, kind: 'list', folderId });
}
