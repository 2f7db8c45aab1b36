/** The open note in its editor. A text goes out whenever the writing pauses. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { type ComponentType, type ReactNode, useEffect, useRef, useState } from 'react';
import { isVaultId } from '@host-shared/vault-ids';
import { dropContentOrigin } from '@/assistant/actions/content-origin';
import { type EditorHandle, getHandleView } from '@/editor/handle/editor-handle';
import { ReviewPanel } from '@/editor/plugins/review/panel/ReviewPanel';
import { EditorFrame } from '@/editor/session/EditorFrame';
import type { PageActions } from '@/editor/toolbar/PageButtons';
import { isUntitledTitle } from '@/foundation/i18n/number-date-labels';
import { takeMeetings } from '@/recordings/meeting/meeting-panel';
import { Button } from '@/ui/Button';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { DocumentPatch } from '@/workspace/notes/rows/document-row';
import type { DocumentVersionRow } from '@/workspace/notes/rows/version-row';
import { openInternalReference } from '@/workspace/references/open-reference';
import { saveText } from '@/window/note/save-text';
import { addToEnd } from '@/window/note/stored-text';
import { MicrophoneButton } from '../../MicrophoneButton';
import { ReadButton, ReadingControls } from '../../ReadAloud';
import { takeTranscripts } from '@/window/note/into-editor';
import { provideRecordings } from '@/window/note/note-recordings';
import { Bookmarks } from './Bookmarks';
import { useOpenEditor } from '@/window/note/open-editor';
import { attempt, type Opening, openNote, useOpenedNote, useOpening } from '@/window/note/opening';
import '../notes.css';

/**
 * Reads the state at the moment of the call and subscribes to nothing, so handlers that run late
 * still see the current document.
 */
const store = useDocumentsStore.getState;

/** As the host's web view finds the files of a vault. */
function vaultFileUrl(src: string): string {
  const { VITE_HOST_PROCESS: host } = import.meta.env;
  const [, path, query = ''] = /^qv-vault:\/\/([^?#]*)(\?[^#]*)?/.exec(src) ?? [];
  if (path === undefined || !host) return src;
  return `${host}/file/${new URLSearchParams(query).get('v') ?? ''}/${path}${query}`;
}

interface OpenNoteProps {
  /** Stand with those for speaking and reading. */
  readonly tools?: ReactNode;
  /** Stands below the text. */
  readonly Below?: ComponentType<NoteOnScreen>;
  /**
   * Spread onto the editor's frame before the props of the open editor, which win where both have
   * the same name.
   */
  readonly bar?: PageActions;
}

export interface NoteOnScreen {
  readonly noteId: string;
  /** Null until the note can be edited. */
  readonly view: EditorView | null;
}

/** Nothing while none is open. */
export function OpenNote(around: OpenNoteProps) {
  const opening = useOpenedNote();
  // The session is the key, so opening a note anew mounts a new editor. A title half written, the
  // editor's handle and the registrations below do not pass from one session to the next.
  return opening && <NoteInEditor key={opening.sessionId} opening={opening} {...around} />;
}

interface NoteInEditorProps extends OpenNoteProps {
  readonly opening: Opening;
}

function NoteInEditor({ opening, tools, Below = NoteRecords, bar }: NoteInEditorProps) {
  const { note, sessionId, ids } = opening;
  // A note can get another id while it is open, and the last one is the current one. Saving and
  // the registrations below use it, while the frame keeps `note.id`, so a new id does not look
  // like another document to it.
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
  const { readOnlyReason, ...opened } = useOpenEditor(id, note, showTitle);
  // What is left in `editor` is spread onto the frame as props. A value that is not meant for the
  // frame has to be taken out by name here.
  const { content: shown, isLocked, heldBy, sending, saveNow, view, ...editor } = opened;
  // This and the next two effects wait for the view. Each returns what ends its registration, so a
  // new id or view first ends the old one and then registers again.
  useEffect(() => (view ? takeTranscripts({ kind: 'note', id }, view, saveNow) : undefined), [id, view, saveNow]);
  useEffect(() => (view ? provideRecordings(id, view) : undefined), [id, view]);
  useEffect(() => {
    // Asked for when it is needed instead of being passed as a value, so a new title does not make
    // the effect register again.
    const nameNow = () => store().currentDocument?.title ?? '';
    return view ? takeMeetings({ targetType: 'document', id, title: nameNow, view, saveNow }) : undefined;
  }, [id, view, saveNow]);
  useEffect(
    () => () => {
      // When another note takes the place of this one, the opening already belongs to the new
      // session by the time this cleanup runs. Clearing it without the comparison would close the
      // note that was just opened.
      if (useOpening.getState().opening?.sessionId === sessionId) useOpening.setState({ opening: null });
    },
    [sessionId],
  );
  const leaveTitle = () => {
    // Null means that nobody has typed since the field was last left. An empty text is not null,
    // so a title that was emptied is saved as well.
    if (newTitle === null) return;
    setNewTitle(null);
    // Shown before it is saved, because the field falls back to `title` as soon as `newTitle` is
    // null and would otherwise show the old one.
    showTitle(newTitle);
    if (newTitle !== store().currentDocument?.title) void save({ title: newTitle });
  };
  // Has no dependency list on purpose: `leaveTitle` closes over `newTitle`, so the listener is
  // replaced after each render. With an empty list it would keep the first closure, where
  // `newTitle` is null, and save nothing.
  useEffect(() => {
    // A window that closes takes no focus away.
    window.addEventListener('pagehide', leaveTitle);
    return () => window.removeEventListener('pagehide', leaveTitle);
  });
  return (
    <section className="open-note" aria-label="Open note">
      <input
        aria-label="Title"
        dir="auto"
        placeholder={title}
        value={newTitle ?? (isUntitledTitle(title) ? '' : title)}
        onChange={({ target }) => setNewTitle(target.value)}
        onBlur={leaveTitle}
        onKeyDown={(event) => {
          // While an input method is composing, Enter confirms the characters and must not leave
          // the field.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          // Moving the focus into the text blurs the field, and `leaveTitle` saves the title from
          // there. While there is no view the focus stays where it is.
          view?.focus();
        }}
      />
      <div className="buttons">
        <MicrophoneButton
          noteId={id}
          view={() => getHandleView(handle.current)}
          onNoteClosed={(text, idNow) => attempt(() => addToEnd(idNow, text))}
        />
        <ReadButton view={() => getHandleView(handle.current)} />
        {tools}
      </div>
      <ReadingControls />
      {readOnlyReason && <p role="status">{readOnlyReason}</p>}
      {heldBy && (
        <p role="status">
          The assistant is working with this note ({heldBy.reason}).{' '}
          <Button variant="outline" size="xs" onClick={heldBy.release}>
            Write all the same
          </Button>
        </p>
      )}
      <ReviewPanel view={view} />
      <EditorFrame
        ref={handle}
        documentId={note.id}
        content={shown}
        readOnly={isLocked}
        placeholder="Write something"
        imageStorage={isVaultId(note.id) ? 'local' : 'cloud'}
        imageDisplayResolver={vaultFileUrl}
        onOpenInternalReference={openInternalReference}
        onChange={(content, _words, basis) => void saveText({ id, content, basis, sessionId }, sending)}
        {...bar}
        {...editor}
      />
      <Below noteId={id} view={view} />
    </section>
  );
}

/**
 * Stands below the text unless the caller of `OpenNote` gives a `Below` of its own.
 */
function NoteRecords({ noteId, view }: NoteOnScreen) {
  return (
    <>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => attempt(() => store().archiveDocument(noteId))}>
          Archive
        </Button>
        <Button variant="danger" size="sm" onClick={() => attempt(() => store().deleteDocument(noteId))}>
          Delete
        </Button>
      </div>
      <details open>
        <summary>Bookmarks</summary>
        <Bookmarks noteId={noteId} view={view} attempt={attempt} />
      </details>
      <details open>
        <summary>Versions</summary>
        <Versions noteId={noteId} />
      </details>
    </>
  );
}

export function Versions({ noteId }: { readonly noteId: string }) {
  // Only a trigger: the effect does not read the number, but a higher one makes it fetch the list
  // again.
  const [looks, setLooks] = useState(0);
  const [versions, setVersions] = useState<readonly DocumentVersionRow[]>([]);
  useEffect(() => attempt(async () => setVersions(await documentsBackend.listVersions(noteId, true))), [noteId, looks]);
  const restore = async (id: string) => {
    // Nobody goes on with the text that is being replaced.
    store().clearCurrent();
    // The origin is dropped only after the version was restored. The note is opened again in
    // either case, since it was closed above, and a failure still reaches `attempt` after that.
    try {
      await documentsBackend.restoreVersion(noteId, id);
      dropContentOrigin(noteId);
    } finally {
      await Promise.all([openNote(noteId), store().fetchDocuments()]);
    }
  };
  return (
    <>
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
    </>
  );
}
