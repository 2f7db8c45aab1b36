/**
 * What other features ask of the notes screen. It acts when it sees a counter grow or a field filled, and clears the field; who
 * asks holds no reference to it.
 */
import { create } from 'zustand';
import type { UnknownRecord } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/workspace/translate';

/** How long a meeting waits for an open note that records it. */
export const PENDING_MEETING_WAIT_MS = 10_000;

export type MeetingType = 'virtual' | 'presencial';

const NO_MEETING = {
  pendingMeetingType: null as MeetingType | null,
  pendingMeetingLink: null as string | null,
  pendingMeetingForNewNote: false,
};

const NOTHING_ASKED = {
  ...NO_MEETING,
  newNoteSignal: 0,
  voiceNoteSignal: 0,
  folderViewSignal: 0,
  /** The id of the note. */
  pendingVersions: null as string | null,
  teacherExplanationRequest: null as UnknownRecord | null,
  dictationNoteRequest: null as UnknownRecord | null,
  pendingDeleteFolderId: null as string | null,
};

type Asked = Readonly<typeof NOTHING_ASKED>;
type NotesActionsState = Asked & ReturnType<typeof notesActions>;

export const useNotesActionsStore = create<NotesActionsState>()((set, get) => ({
  ...NOTHING_ASKED,
  ...notesActions(set, get),
}));

let meetingTimer: ReturnType<typeof setTimeout> | undefined;

function notesActions(set: (change: Partial<Asked>) => void, get: () => Asked) {
  const askForMeeting = (meeting: Partial<Asked>) => {
    set(meeting);
    clearTimeout(meetingTimer);
    meetingTimer = setTimeout(() => {
      if (get().pendingMeetingType === null) return;
      set(NO_MEETING);
      const message = translateNow('meeting.noNoteToRecord');
      useNotificationsStore.getState().push({ message, context: 'meeting.noNoteToRecord' }, 'error');
    }, PENDING_MEETING_WAIT_MS);
  };

  return {
    triggerNewNote: () => set({ newNoteSignal: get().newNoteSignal + 1 }),
    triggerVoiceNote: () => set({ voiceNoteSignal: get().voiceNoteSignal + 1 }),
    requestFolderView: () => set({ folderViewSignal: get().folderViewSignal + 1 }),

    requestMeeting: (type: MeetingType, link: string | null = null) =>
      askForMeeting({ pendingMeetingType: type, pendingMeetingLink: link, pendingMeetingForNewNote: false }),
    requestMeetingInNewNote: (type: MeetingType) =>
      askForMeeting({
        pendingMeetingType: type,
        pendingMeetingLink: null,
        pendingMeetingForNewNote: true,
        newNoteSignal: get().newNoteSignal + 1,
      }),
    releaseMeetingToOpenNote: () => set({ pendingMeetingForNewNote: false }),
    clearPendingMeeting: () => set(NO_MEETING),

    requestVersionHistory: (noteId: string) => set({ pendingVersions: noteId }),
    clearVersionHistoryRequest: () => set({ pendingVersions: null }),
    requestTeacherExplanationNote: (request: UnknownRecord) => set({ teacherExplanationRequest: request }),
    clearTeacherExplanationNote: () => set({ teacherExplanationRequest: null }),
    requestDictationNote: (request: UnknownRecord) => set({ dictationNoteRequest: request }),
    clearDictationNote: () => set({ dictationNoteRequest: null }),
    requestDeleteFolder: (id: string) => set({ pendingDeleteFolderId: id }),
    clearDeleteFolder: () => set({ pendingDeleteFolderId: null }),
  };
}
