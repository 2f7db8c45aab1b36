/**
 * Stands in for the notes screen, and for the app that asks the page to get ready to quit. Two windows of one person show what
 * happens when both write. A text goes out whenever the writing pauses.
 */
import { memo } from 'react';
import { withoutMarkdown } from '@/assistant/actions/handlers/notes/readable-text';
import { runDocumentsFlushHooks, tellDocumentsSaveSettled } from '@/foundation/storage/documents-flush';
import { Button } from '@/ui/Button';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { vaultSources } from '@/workspace/vault/mounted-sources';
import { listChangedVault } from '@/workspace/vault/vault-store';
import { Notices } from '../Notices';
import { attempt, createNote, openNote } from '@/window/note/opening';
import { OpenNote } from './notes/OpenNote';
import { useTeacherNotes } from './notes/teacher-notes';
import { TranscribeTools } from './notes/TranscribeTools';
import { VaultTools } from './notes/VaultTools';
import '../host-inserts';
import './notes.css';

export default function NotesPage() {
  useTeacherNotes(openNote);
  const openId = useDocumentsStore(({ currentDocument }) => currentDocument?.id);
  return (
    <>
      <h2>Notes</h2>
      <p>A second window writes on the same device, a private one on another. “Look again” shows what others did.</p>
      <div className="buttons">
        <Button size="sm" leftIcon="add" onClick={() => attempt(createNote)}>
          New note
        </Button>
        <Button variant="outline" size="sm" onClick={() => attempt(lookAgain)}>
          Look again
        </Button>
        <Button variant="outline" size="sm" onClick={() => attempt(askToQuit)}>
          Quit, then stay
        </Button>
      </div>
      <TranscribeTools noteId={openId} onNoteCreated={(id) => void openNote(id)} />
      <VaultTools noteId={openId} onMoved={(id) => void openNote(id)} attempt={attempt} />
      <Notices />
      <div className="notes">
        <NoteRows openId={openId} />
        <OpenNote />
      </div>
    </>
  );
}

/** Reads the folders of the vaults, too: not every disk tells what changes on it. */
async function lookAgain(): Promise<void> {
  await Promise.all(vaultSources().map(({ vaultId }) => listChangedVault(vaultId)));
  await useDocumentsStore.getState().fetchDocuments();
}

/** As the app does before it ends, and when something keeps it from ending. */
async function askToQuit(): Promise<void> {
  try {
    await runDocumentsFlushHooks();
  } finally {
    tellDocumentsSaveSettled();
  }
}

function NoteRows({ openId }: { readonly openId: string | undefined }) {
  const rows = useDocumentsStore(({ documents }) => documents);
  return (
    <ul className="note-rows" aria-label="Notes">
      {rows.map((row) => (
        <NoteRow key={row.id} row={row} isOpen={row.id === openId} />
      ))}
    </ul>
  );
}

interface NoteRowProps {
  readonly row: DocumentRow;
  readonly isOpen: boolean;
}

const NoteRow = memo(function NoteRow({ row, isOpen }: NoteRowProps) {
  const preview = row.listing?.preview ?? (row.content_state === 'preview' ? row.content : '');
  return (
    <li>
      <button type="button" aria-current={isOpen || undefined} onClick={() => void openNote(row.id)}>
        <strong dir="auto">{row.title}</strong>
        <small dir="auto">{withoutMarkdown(preview)}</small>
      </button>
    </li>
  );
});
