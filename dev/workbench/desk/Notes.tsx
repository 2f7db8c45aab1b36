/** Folders with their notes. */
import { useMemo } from 'react';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { Button } from '@/ui/Button';
import { type FolderContent, FolderTree } from '../pages/folders/FolderTree';
import { PlaceRow } from './Row';
import '../pages/folders/folders.css';

/**
 * Fills the folder tree with notes. The tree draws NotesIn for a folder, or with null for what
 * lies in none, and each of these picks its own notes from the store's whole list. Opening a note
 * is left to its row.
 */
export function Notes() {
  const createFolder = () => void useFoldersStore.getState().createFolder('New folder', null);
  return (
    <>
      <FolderTree Content={NotesIn} />
      <Button variant="ghost" size="sm" leftIcon="create_new_folder" onClick={createFolder}>
        New folder
      </Button>
    </>
  );
}

const NotesIn: FolderContent = ({ folderId }) => {
  const notes = useDocumentsStore(({ treeDocuments }) => treeDocuments);
  const folders = useFoldersStore((state) => state.folders);
  const own = useMemo(() => {
    const known = new Set(folders.map(({ id }) => id));
    // A note whose folder can't be seen here lies with those that have none.
    const folderOf = (id: string | null) => (id !== null && known.has(id) ? id : null);
    // If only folder a is known, a note in a goes there, while one in b and one without a folder
    // both count as null.
    return notes.filter((note) => folderOf(note.folder_id ?? null) === folderId);
  }, [notes, folders, folderId]);
  // Outside of folders the hint is left out, and nothing is drawn.
  if (own.length === 0) return folderId !== null && <p className="desk-hint">No notes here.</p>;
  return (
    <ul>
      {own.map(({ id, title }) => (
        <li key={id}>
          <PlaceRow place={{ kind: 'note', id }} icon="description" title={title} />
        </li>
      ))}
    </ul>
  );
};
