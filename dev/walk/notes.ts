/** Notes as the notes screen opens and saves them. */
import { DocumentSaveConflictError } from '@/workspace/notes/cloud-documents';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import type { WalkedFields, WalkedKind } from './walked-kind';

/**
 * Opens, saves and removes notes through the documents store, whose state is read anew at each
 * call because `store` is the getter itself. `save` turns `folderId` into the store's own field
 * name, and `open` turns it back.
 */
const store = useDocumentsStore.getState;

function fieldsOfNote({ title, content, tags, folder_id: folderId }: DocumentRow): WalkedFields {
  return { title, content, tags, folderId };
}

export const notes: WalkedKind = {
  type: 'note',
  async open(id) {
    const before = store().currentDocument;
    await store().loadDocument(id);
    const note = store().currentDocument;
    // The same object as before the load means that nothing new was loaded, so this throws rather
    // than return the fields of an earlier note.
    if (!note || note === before) throw new Error(store().error ?? 'The note can’t be opened.');
    return fieldsOfNote(note);
  },
  async save(id, { folderId, ...changes }, sitting, before) {
    return store().updateDocument(id, {
      ...changes,
      ...(folderId !== undefined && { folder_id: folderId }),
      ...(sitting && { based_on: before, save_session_id: sitting.id }),
    });
  },
  remove: (id) => store().deleteDocument(id),
  isKeptAsVersion: (failure) => failure instanceof DocumentSaveConflictError,
};
