/**
 * Stands in for the screen on which a person keeps their notes in order. Two windows of one person show what reaches the other one,
 * and when.
 */
import { useEffect, useState } from 'react';
import { useAuthStore } from '@/foundation/account/auth-store';
import { Button } from '@/ui/Button';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useTagsStore } from '@/workspace/folders/tags-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { Notices } from '../Notices';
import { Favorites, FolderTree } from './folders/FolderTree';
import { NoteConnections } from './folders/NoteConnections';
import { TagList } from './folders/TagList';
import './notes.css';
import './folders/folders.css';

const folders = useFoldersStore.getState;
const notes = useDocumentsStore.getState;

export default function FoldersPage() {
  const folderId = useFoldersStore(({ selectedFolderId }) => selectedFolderId);
  const owner = useAuthStore(({ user }) => user?.email);
  useEffect(() => {
    if (owner) void notes().fetchDocuments(folderId);
  }, [owner, folderId]);
  const [noteId, setNoteId] = useState<string | null>(null);
  return (
    <>
      <h2>Folders</h2>
      <p>
        Favorites follow to other windows at once, everything else when they look again. Drag folders onto each other.
      </p>
      <div className="buttons">
        <Button size="sm" leftIcon="add" onClick={() => void folders().createFolder('New folder', folderId)}>
          New folder
        </Button>
        <Button
          size="sm"
          variant="outline"
          leftIcon="add"
          // What fails is told by the store.
          onClick={() => void createNote(folderId).then(setNoteId, () => undefined)}
        >
          New note
        </Button>
        <Button variant="outline" size="sm" onClick={lookAgain}>
          Look again
        </Button>
      </div>
      <Notices />
      <div className="notes">
        <div>
          <Favorites />
          <FolderTree />
          <TagList />
        </div>
        <div>
          <NoteRows folderId={folderId} openId={noteId} onOpen={setNoteId} />
          {noteId !== null && <Note key={noteId} id={noteId} />}
        </div>
      </div>
    </>
  );
}

function Note({ id }: { readonly id: string }) {
  const title = useDocumentsStore(({ treeDocuments }) => treeDocuments.find((note) => note.id === id)?.title);
  if (title === undefined) return null;
  return (
    <section className="open-note" aria-label={title}>
      <h3>{title}</h3>
      <NoteConnections noteId={id} />
    </section>
  );
}

async function createNote(folderId: string | null): Promise<string> {
  const title = `Note ${notes().treeDocuments.length + 1}`;
  return (await notes().createDocument({ title, content: '', folder_id: folderId })).id;
}

function lookAgain(): void {
  void folders().fetchFolders();
  void notes().refreshLists();
  void useTagsStore.getState().fetchTags();
}

interface NoteRowsProps {
  readonly folderId: string | null;
  readonly openId: string | null;
  readonly onOpen: (id: string) => void;
}

function NoteRows({ folderId, openId, onOpen }: NoteRowsProps) {
  const rows = useDocumentsStore(({ documents }) => documents);
  const inFolder = rows.filter((row) => folderId === null || row.folder_id === folderId);
  return (
    <ul className="note-rows" aria-label="Notes">
      {inFolder.map(({ id, title }) => (
        <li key={id}>
          <button type="button" aria-current={id === openId || undefined} onClick={() => onOpen(id)}>
            {title}
          </button>
        </li>
      ))}
    </ul>
  );
}
