/** A meeting in the open note: it begins where the caret stands, and its text lands there. */
import { useState } from 'react';
import { finishMeetingAway } from '@/recordings/meeting/meeting-finish';
import { useMeetingStartStore, useMeetingStore } from '@/recordings/meeting/meeting-store';
import { listCancelledMeetingRecoveries } from '@/recordings/meeting/recovery/meeting-recovery';
import { insertCancelledMeeting } from '@/recordings/meeting/recovery/meeting-rescue';
import { useLiveStore } from '@/recordings/live/live-store';
import { Button } from '@/ui/Button';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { StateTable } from '../../StateTable';
import { whatDiffers } from '../inputs/what-differs';
import { attempt, createNote, openNote } from '@/window/note/opening';
import { OpenNote } from '../notes/OpenNote';
import '../../host-inserts';

/**
 * The output beside the buttons tells three phases apart. Without an active meeting it shows
 * waiting from the start store. An active meeting reads "starting" until startedAt is set, and
 * "recording" from then on.
 */
export function MeetingInNote() {
  // renames is taken out because it is shown in full, spread into an array. The other fields go
  // through whatDiffers, which gets the store's initial state to compare them with.
  const { renames, ...state } = useMeetingStore();
  const { waiting } = useMeetingStartStore();
  // Decides the kind of meeting that is asked for: 'mic' gives 'presencial', anything else
  // 'virtual'. The choice is made with the radio buttons of the recording, further down the page.
  const source = useLiveStore((live) => live.source);
  const [link, setLink] = useState('');
  // The keys are the labels of the buttons as well as their React keys, so two presses can't share
  // a name. The buttons stand in the order written here.
  const presses = {
    'New note': () => attempt(createNote),
    'Close note': () => useDocumentsStore.getState().clearCurrent(),
    'Open its note': () => {
      // The id is read from the state of this render. While the meeting belongs to no note it is
      // null, and the press does nothing.
      const { ownerDocumentId: id } = state;
      if (id !== null) attempt(() => openNote(id));
    },
    'Start meeting': () =>
      useNotesActionsStore.getState().requestMeeting(source === 'mic' ? 'presencial' : 'virtual', link || null),
    'End from elsewhere': () => void finishMeetingAway(),
  };
  return (
    <>
      <label>
        Link of the call <input type="url" value={link} onChange={({ target }) => setLink(target.value)} />
      </label>
      <div className="buttons">
        {Object.entries(presses).map(([name, press]) => (
          <Button key={name} variant="outline" size="sm" onClick={press}>
            {name}
          </Button>
        ))}
        <output aria-label="Meeting">{state.active ? (state.startedAt ? 'recording' : 'starting') : waiting}</output>
      </div>
      <OpenNote />
      <Cancelled />
      <section aria-label="What the meeting shows">
        <StateTable state={{ ...whatDiffers(state, useMeetingStore.getInitialState()), renames: [...renames] }} />
      </section>
    </>
  );
}

/** Those that the person cancelled, or that couldn't be brought back. */
function Cancelled() {
  // Given as a function, so the list is read at the first render and not again at each later one.
  // After that it is as old as the last call of look: the list isn't subscribed to anything, so
  // opening or closing the details reads it anew.
  const [cancelled, setCancelled] = useState(() => listCancelledMeetingRecoveries());
  const look = () => setCancelled(listCancelledMeetingRecoveries());
  // finally reads the list again whether the insertion worked or failed, and still passes a
  // failure on to attempt. A row without a recordingId never gets here, because its button checks
  // for one first.
  const insert = (id: string) => attempt(() => insertCancelledMeeting(id).finally(look));
  return (
    <details onToggle={look}>
      <summary>Cancelled meetings</summary>
      <ul aria-label="Cancelled meetings">
        {cancelled.map(({ recordingId, title, segments }) => (
          <li key={recordingId}>
            {title}, {segments.length} segments{' '}
            <Button variant="outline" size="xs" onClick={() => recordingId && insert(recordingId)}>
              Insert
            </Button>
          </li>
        ))}
      </ul>
    </details>
  );
}
