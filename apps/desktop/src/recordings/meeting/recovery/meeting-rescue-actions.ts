/** What notifications about meetings offer that were brought back: to open the place of their text, or to go on recording there. */
import { registerNotificationActions } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { useUiStore } from '@/foundation/screens/ui-store';
import { translateNow } from '@/recordings/translate';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { type MeetingType, useNotesActionsStore } from '@/workspace/notes/notes-actions';

/**
 * The prefixes for entities and for going on recording stand again as literals in the patterns of
 * meetingRescueAction. Change both places together, or the ids made here no longer lead to an
 * action.
 */
export const OPEN_MEETING_RECORDINGS_ACTION = 'open-meeting-recordings';
const OPEN_NOTE = 'open-meeting-note:';
const OPEN_ENTITY = 'open-meeting-entity:';
const CONTINUE = 'continue-meeting:';

export const openMeetingNoteActionId = (noteId: string) => OPEN_NOTE + noteId;
export const openMeetingEntityActionId = (kind: 'task' | 'lead', id: string) => `${OPEN_ENTITY}${kind}:${id}`;
export const continueMeetingActionId = (type: MeetingType, noteId: string) => `${CONTINUE}${type}:${noteId}`;

export function openMeetingEntity(kind: 'task' | 'lead', id: string): void {
  const { requestOpenEntity, requestPage } = useUiStore.getState();
  requestOpenEntity(kind, id);
  requestPage(kind === 'task' ? 'tasks' : 'crm');
}

/**
 * An action id is a plain string that carries all the action needs, so it is taken apart again
 * here. Undefined for an id of any other kind.
 */
export function meetingRescueAction(
  actionId: string,
): { readonly labelKey: TextKey; readonly run: () => void } | undefined {
  if (actionId === OPEN_MEETING_RECORDINGS_ACTION) {
    const run = () => useUiStore.getState().openActivity('work', 'transcribe');
    return { labelKey: 'meetingRescue.openRecordings', run };
  }
  // No match gives an empty list, so the next kind is tried. The s flag and the greedy end keep
  // the whole id: continue-meeting:virtual:a:b gives virtual and a:b.
  const [, type, target] = /^continue-meeting:(virtual|presencial):(.+)$/s.exec(actionId) ?? [];
  if (type && target) {
    return {
      labelKey: 'meetingRescue.continueRecording',
      run: () => continueRecording(type as MeetingType, target),
    };
  }
  const [, kind, entity] = /^open-meeting-entity:(task|lead):(.+)$/s.exec(actionId) ?? [];
  if (kind && entity) {
    return { labelKey: 'meetingRescue.openNote', run: () => openMeetingEntity(kind as 'task' | 'lead', entity) };
  }
  if (!actionId.startsWith(OPEN_NOTE)) return undefined;
  return { labelKey: 'meetingRescue.openNote', run: () => openNoteOnNotesPage(actionId.slice(OPEN_NOTE.length)) };
}

registerNotificationActions(meetingRescueAction);

const NOTE_OPENS_WITHIN_MS = 30_000;

function continueRecording(type: MeetingType, noteId: string): void {
  const isCurrent = () => useDocumentsStore.getState().currentDocument?.id === noteId;
  const { requestMeeting } = useNotesActionsStore.getState();
  if (isCurrent()) {
    requestMeeting(type);
    useUiStore.getState().requestPage('dictate');
    return;
  }
  // Listens before the note is asked for at the end, so that a note that opens at once isn't
  // missed.
  const stop = useDocumentsStore.subscribe(() => {
    if (!isCurrent()) return;
    // Ends the listening first, or a later change in the store would request the meeting a second
    // time.
    end();
    requestMeeting(type);
  });
  // After thirty seconds the wish lapses. A note that opens later no longer starts a recording by
  // itself.
  const timer = setTimeout(() => {
    end();
    const message = translateNow('meetingRescue.continueNoteUnavailable');
    reportError('meeting.continueRecording', new Error(`note ${noteId} did not open`), { message });
  }, NOTE_OPENS_WITHIN_MS);
  // Stands below the two callbacks that use it, which is fine as both run later. It must stay
  // above the call that opens the note.
  const end = () => {
    stop();
    clearTimeout(timer);
  };
  openNoteOnNotesPage(noteId);
}
