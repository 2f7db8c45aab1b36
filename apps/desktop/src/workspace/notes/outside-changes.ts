/** Shows notes that were made or changed past the store, such as by the assistant, without listing all others anew. */
import { isNativeRootId, isVaultRootFolderId } from '@host-shared/vault-ids';
import type { DocumentsPorts } from './documents-state';
import { forgetChange, noteChanged } from './local-changes';
import type { DocumentRow } from './rows/document-row';
import { toListingPreview } from './rows/listing-row';
import { folderOfScope } from './scope-cache';

type Rows = readonly DocumentRow[];

export function outsideChanges({ get, set }: DocumentsPorts) {
  // A scope that is still loading counts before the loaded one, as its list is about to be shown.
  // Without a folder in the scope, or with a root in its place, every note belongs; otherwise the
  // folder ids must match.
  const isInScope = ({ folder_id: folder }: DocumentRow): boolean => {
    const scopeKey = get().loadingScopeKey ?? get().loadedScopeKey;
    const shown = scopeKey === null ? undefined : folderOfScope(scopeKey);
    return shown === undefined || isNativeRootId(shown) || isVaultRootFolderId(shown) || shown === folder;
  };

  return {
    /** `id` is the one by which the note went until now. */
    showChangedDocument(note: DocumentRow, id = note.id): void {
      const { documents, treeDocuments, archivedDocuments, currentDocument } = get();
      const isMeant = (row: DocumentRow) => row.id === id || row.id === note.id;
      const preview = toListingPreview(note);
      const withNote = (rows: Rows): Rows => {
        // A known note keeps its place, and a new one, with index -1, goes to the top. When old
        // and new id both have a row, [x, old, y, new] becomes [x, note, y]: the place is that of
        // the first match, so removing the rows doesn't shift it.
        const place = Math.max(0, rows.findIndex(isMeant));
        return rows.filter((row) => !isMeant(row)).toSpliced(place, 0, preview);
      };
      const without = (rows: Rows): Rows => (rows.some(isMeant) ? rows.filter((row) => !isMeant(row)) : rows);
      // The open note gets the full row, while the lists get the preview.
      const shown = { ...(currentDocument && isMeant(currentDocument) && { currentDocument: note }) };
      if (note.archived_at) {
        set({ ...shown, archivedDocuments: archivedDocuments.map((row) => (isMeant(row) ? preview : row)) });
        return;
      }
      forgetChange(note.id);
      // Whether the note is "made" or "saved" depends on the tree as it was before the `set`
      // below.
      noteChanged(note.id, treeDocuments.some(isMeant) ? 'saved' : 'made');
      set({
        ...shown,
        documents: isInScope(note) ? withNote(documents) : without(documents),
        treeDocuments: withNote(treeDocuments),
        archivedDocuments: without(archivedDocuments),
      });
    },
    // Matches by the current id alone and leaves the texts as they are.
    showDocumentTitle(id: string, title: string): void {
      const { documents, treeDocuments, currentDocument } = get();
      const renamed = (row: DocumentRow) => (row.id === id ? { ...row, title } : row);
      set({
        documents: documents.map(renamed),
        treeDocuments: treeDocuments.map(renamed),
        currentDocument: currentDocument && renamed(currentDocument),
      });
    },
  };
}
