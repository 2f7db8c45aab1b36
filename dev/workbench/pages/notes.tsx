/**
 * Stands in for the notes screen, and for the app that asks the page to get ready to quit. Two windows of one person show what
 * happens when both write. A text goes out whenever the writing pauses.
 */
import { memo, useEffect, useRef, useState } from 'react';
import { create } from 'zustand';
import { isVaultId } from '@host-shared/vault-ids';
import { type EditorHandle, getHandleView } from '@/editor/handle/editor-handle';
import { EditorFrame } from '@/editor/session/EditorFrame';
import { reportError } from '@/foundation/failures/report-error';
import { useUiStore } from '@/foundation/screens/ui-store';
import { runDocumentsFlushHooks, tellDocumentsSaveSettled } from '@/foundation/storage/documents-flush';
import { Button } from '@/ui/Button';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { DocumentPatch, DocumentRow } from '@/workspace/notes/rows/document-row';
import type { DocumentVersionRow } from '@/workspace/notes/rows/version-row';
import { openInternalReference } from '@/workspace/references/open-reference';
import { Notices } from '../Notices';
import { ReadAloud } from '../ReadAloud';
import { takeTranscripts } from '../transcribe/into-editor';
import { Bookmarks } from './notes/Bookmarks';
import { useOpenEditor } from './notes/open-editor';
import { useTeacherNotes } from './notes/teacher-notes';
import { TranscribeTools } from './notes/TranscribeTools';
import { VaultTools } from './notes/VaultTools';
import '../host-inserts';
import './notes.css';

/** As the host's web view finds the files of a vault. */
function vaultFileUrl(src: string): string {
  const { VITE_HOST_PROCESS: host } = import.meta.env;
  const [, path, query = ''] = /^qv-vault:\/\/([^?#]*)(\?[^#]*)?/.exec(src) ?? [];
  if (path === undefined || !host) return src;
  return `${host}/file/${new URLSearchParams(query).get('v') ?? ''}/${path}${query}`;
}

/** A note from opening it to closing it. */
interface Opening {
  readonly note: DocumentRow;
  readonly sessionId: string;
  /** All ids that the note had since then, the last one is in use: a vault note gets another one with another name. */
  readonly ids: readonly string[];
}

const store = useDocumentsStore.getState;
/** `wanted` is the note that is being opened. */
const useOpening = create<{ readonly opening: Opening | null; readonly wanted: string | null }>()(() => ({
  opening: null,
  wanted: null,
}));

async function openNote(id: string): Promise<void> {
  useOpening.setState({ wanted: id });
  await store().loadDocument(id);
  if (useOpening.getState().wanted !== id) return;
  const { currentDocument: note } = store();
  const isThere = note?.id === id;
  useOpening.setState({
    wanted: null,
    ...(isThere && { opening: { note, sessionId: crypto.randomUUID(), ids: [id] } }),
  });
}

onDocumentIdAlias((oldId, newId) => {
  const { opening } = useOpening.getState();
  if (opening?.ids.at(-1) === oldId) useOpening.setState({ opening: { ...opening, ids: [...opening.ids, newId] } });
});

async function createNote(): Promise<void> {
  // A title that is typed before the new note is there would go into the one that is open.
  store().clearCurrent();
  await store().createDocument({ title: '', content: '' });
}

export default function NotesPage() {
  useTeacherNotes(openNote);
  const wanted = useUiStore(({ pendingOpenDocId }) => pendingOpenDocId);
  useEffect(() => {
    if (wanted === null) return;
    useUiStore.getState().clearPendingOpenNote();
    void openNote(wanted);
  }, [wanted]);

  const { opening, wanted: beingOpened } = useOpening();
  const openId = useDocumentsStore(({ currentDocument }) => currentDocument?.id);
  const isClosed = opening === null && beingOpened === null;
  // A new one, and one that was open when somebody left this page, or when the cloud refused to archive it.
  useEffect(() => {
    // Another one may have been asked for a moment ago.
    const { wanted: next } = useOpening.getState();
    if (openId !== undefined && isClosed && next === null) void openNote(openId);
  }, [openId, isClosed]);
  return (
    <>
      <h2>Notes</h2>
      <p>A second window writes on the same device, a private one on another. “Look again” shows what others did.</p>
      <div className="buttons">
        <Button size="sm" leftIcon="add" onClick={() => attempt(createNote)}>
          New note
        </Button>
        <Button variant="outline" size="sm" onClick={() => void store().fetchDocuments()}>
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
        {opening && openId !== undefined && opening.ids.includes(openId) && (
          <OpenNote key={opening.sessionId} opening={opening} />
        )}
      </div>
    </>
  );
}

/** As the app does before it ends, and when something keeps it from ending. */
async function askToQuit(): Promise<void> {
  try {
    await runDocumentsFlushHooks();
  } finally {
    tellDocumentsSaveSettled();
  }
}

/** For steps that the store doesn't report by itself, or reports and fails. */
function attempt(step: () => Promise<unknown>): void {
  step().catch((failure: unknown) => reportError('workbench.notes', failure));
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
  return (
    <li>
      <button type="button" aria-current={isOpen || undefined} onClick={() => void openNote(row.id)}>
        <strong>{row.title}</strong>
        <small>{row.listing?.preview}</small>
      </button>
    </li>
  );
});

function OpenNote({ opening: { note, sessionId, ids } }: { readonly opening: Opening }) {
  const id = ids.at(-1) ?? note.id;
  const [title, showTitle] = useState(note.title);
  /** Null unless the person is writing it. */
  const [newTitle, setNewTitle] = useState<string | null>(null);
  const handle = useRef<EditorHandle>(null);

  // What fails is told by the store, and waits on this device.
  const save = (patch: DocumentPatch) =>
    store()
      .updateDocument(id, patch)
      .catch(() => undefined);
  const { content: shown, isLocked, heldBy, sending, saveNow, view, ...editor } = useOpenEditor(id, note, showTitle);
  useEffect(() => (view ? takeTranscripts({ kind: 'note', id }, view, saveNow) : undefined), [id, view, saveNow]);
  useEffect(
    () => () => {
      if (useOpening.getState().opening?.sessionId === sessionId) useOpening.setState({ opening: null });
    },
    [sessionId],
  );
  const leaveTitle = () => {
    if (newTitle === null) return;
    setNewTitle(null);
    showTitle(newTitle);
    if (newTitle !== store().currentDocument?.title) void save({ title: newTitle });
  };
  const saveText = async (content: string, basis: string) => {
    const isSaved = sending(content);
    if (await save({ content, based_on: basis, save_session_id: sessionId })) isSaved();
  };
  return (
    <section className="open-note" aria-label="Open note">
      <input
        aria-label="Title"
        value={newTitle ?? title}
        onChange={({ target }) => setNewTitle(target.value)}
        onBlur={leaveTitle}
      />
      <ReadAloud view={() => getHandleView(handle.current)} />
      {heldBy && (
        <p role="status">
          The assistant is working with this note ({heldBy.reason}).{' '}
          <Button variant="outline" size="xs" onClick={heldBy.release}>
            Write all the same
          </Button>
        </p>
      )}
      <EditorFrame
        ref={handle}
        documentId={note.id}
        content={shown}
        readOnly={isLocked}
        placeholder="Write something"
        imageStorage={isVaultId(note.id) ? 'local' : 'cloud'}
        imageDisplayResolver={vaultFileUrl}
        onOpenInternalReference={openInternalReference}
        onChange={(content, _words, basis) => void saveText(content, basis)}
        {...editor}
      />
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => attempt(() => store().archiveDocument(id))}>
          Archive
        </Button>
        <Button variant="danger" size="sm" onClick={() => attempt(() => store().deleteDocument(id))}>
          Delete
        </Button>
      </div>
      <Bookmarks noteId={id} view={view} attempt={attempt} />
      <Versions noteId={id} />
    </section>
  );
}

function Versions({ noteId }: { readonly noteId: string }) {
  const [looks, setLooks] = useState(0);
  const [versions, setVersions] = useState<readonly DocumentVersionRow[]>([]);
  useEffect(() => attempt(async () => setVersions(await documentsBackend.listVersions(noteId, true))), [noteId, looks]);
  const restore = async (id: string) => {
    // Nobody goes on with the text that is being replaced.
    store().clearCurrent();
    try {
      await documentsBackend.restoreVersion(noteId, id);
    } finally {
      await Promise.all([openNote(noteId), store().fetchDocuments()]);
    }
  };
  return (
    <details open>
      <summary>Versions</summary>
      <Button variant="ghost" size="sm" onClick={() => setLooks(looks + 1)}>
        Look again
      </Button>
      <table aria-label="Versions">
        <tbody>
          {versions.map(({ id, created_at: createdAt, content }) => (
            <tr key={id}>
              <td>{new Date(createdAt).toLocaleTimeString()}</td>
              <td>{content.slice(0, 200)}</td>
              <td>
                <Button variant="outline" size="sm" onClick={() => attempt(() => restore(id))}>
                  Restore
                </Button>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </details>
  );
}
