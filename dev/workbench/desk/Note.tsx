/** The open note with all that can be done in it. */
import { useEffect, useRef } from 'react';
import { isUntitledTitle } from '@/foundation/i18n/number-date-labels';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import { openTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Button } from '@/ui/Button';
import { ContextMenu } from '@/ui/ContextMenu';
import { useContextMenu } from '@/ui/use-context-menu';
import { attempt, useOpening } from '@/window/note/opening';
import { conflictReviewAction } from '@/workspace/entities/drafts/draft-gone-copy';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { findOpenNoteEditor } from '@/workspace/open-editors/note-editors';
import { type MeetingType, useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { NoteConnections } from '../pages/folders/NoteConnections';
import { Bookmarks } from '../pages/notes/Bookmarks';
import { type NoteOnScreen, OpenNote, Versions } from '../pages/notes/OpenNote';
import { Transcription } from '../pages/notes/TranscribeTools';
import { files } from '../host';
import '../host-inserts';
import { goTo } from './address';
import { useDesk } from './desk-state';
import { Folded } from './Folded';
import { trash } from './trash';

/**
 * Shows the open note with its tools, its records below and the transcription. It also finishes
 * what NewNote began: the title typed while the note was being made is moved into the real field
 * once the note has opened. Records are folded, and the versions unfold by themselves when the
 * desk has taken the action that asks to look at a conflict of this note.
 */
export function Note() {
  const id = useDocumentsStore(({ currentDocument }) => currentDocument?.id);
  const opening = useOpening((state) => state.opening);
  const frame = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { newTitle } = useDesk.getState();
    // Waits for both: the note has to be open, and a title, even an empty one, has to be pending.
    // Null means that no new note was begun.
    if (opening === null || newTitle === null) return;
    // Cleared before anything is typed, so that the title is put in at most once and a later
    // opening finds nothing to move.
    useDesk.setState({ newTitle: null });
    // Has to come before the insertion, which goes to whatever has the focus. It also lets the
    // person type on without a click.
    frame.current?.querySelector('input')?.focus();
    // As if it were typed there. The arrows of the browser may have led to another note meanwhile.
    if (newTitle !== '' && isUntitledTitle(opening.note.title)) document.execCommand('insertText', false, newTitle);
  }, [opening]);
  return (
    <div ref={frame} className="desk-page">
      <OpenNote tools={<Tools noteId={id} />} Below={Records} bar={BAR} />
      <Transcription noteId={id} onNoteCreated={(made) => goTo({ kind: 'note', id: made })} />
    </div>
  );
}

/**
 * Made once outside the component, so it stays the same object in each render. It therefore looks
 * up the open note when it is called and does nothing if there is none.
 */
const BAR = {
  onArchive() {
    const { currentDocument: note } = useDocumentsStore.getState();
    if (note) void trash({ kind: 'note', id: note.id, title: note.title });
  },
};

function Tools({ noteId = '' }: { readonly noteId: string | undefined }) {
  // The editor is looked up at the click, since it may not exist yet when the button is drawn.
  // Without one, the menu is opened with undefined.
  const transcribe = () => openTranscriptionSourceMenu(findOpenNoteEditor(noteId)?.view);
  return (
    <>
      <MeetingButton />
      {/* A browser alone can't. */}
      {files && (
        <Button variant="outline" size="sm" leftIcon="graphic_eq" onClick={transcribe}>
          Transcribe
        </Button>
      )}
    </>
  );
}

const MEETINGS: readonly { readonly id: MeetingType; readonly label: string }[] = [
  { id: 'presencial', label: 'People in this room' },
  { id: 'virtual', label: 'A call on this computer' },
];

function MeetingButton() {
  // While a meeting is active the button is disabled, so a second one can't be started from here.
  const isOn = useMeetingStore(({ active }) => active);
  const menu = useContextMenu();
  const button = useRef<HTMLButtonElement>(null);
  const start = (type: MeetingType) => useNotesActionsStore.getState().requestMeeting(type);
  return (
    <>
      <Button
        ref={button}
        variant="outline"
        size="sm"
        leftIcon="groups"
        aria-haspopup="menu"
        disabled={isOn}
        onClick={() => menu.openAtAnchor(button)}
      >
        Record a meeting
      </Button>
      <ContextMenu
        label="Who is heard"
        position={menu.position}
        onClose={menu.close}
        items={MEETINGS.map((meeting) => ({ ...meeting, onSelect: () => start(meeting.id) }))}
      />
    </>
  );
}

/**
 * The names are the headings as well, and their order here is the order on the screen.
 */
const RECORDS = {
  'Folder, tags and links': ({ noteId }: NoteOnScreen) => <NoteConnections noteId={noteId} />,
  Bookmarks: (note: NoteOnScreen) => <Bookmarks {...note} attempt={attempt} />,
  Versions: ({ noteId }: NoteOnScreen) => <Versions noteId={noteId} />,
};

function Records(note: NoteOnScreen) {
  const taken = useDesk((desk) => desk.taken);
  // Compared with the action id of this very note, so a conflict of another note unfolds nothing.
  // The time goes into the key: if the action is taken again at a later time, “Versions” gets a
  // new key, is mounted afresh, and so opens and scrolls into sight again even if the person had
  // closed it.
  const wanted = taken?.actionId === conflictReviewAction(note.noteId) ? 'Versions' : undefined;
  return (
    <div className="desk-records">
      {Object.entries(RECORDS).map(([name, Content]) => (
        <Folded key={name === wanted ? `${name} ${taken?.time}` : name} name={name} isWanted={name === wanted}>
          <Content {...note} />
        </Folded>
      ))}
    </div>
  );
}
