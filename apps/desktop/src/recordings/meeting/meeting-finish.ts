/** How a meeting ends whose note isn't open, and what the notices of a meeting offer. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import {
  MEETING_PAUSED_NOTICE_ID,
  RETRY_AUDIO_NOTICE_ID,
  runSystemAudioRecovery,
} from '@/recordings/audio/meeting-notices';
import { forgetLiveDeliveryEntry, liveDeliveryEntry } from '@/recordings/inline-processing/live-deliveries';
import { snoozeNoVoice } from '@/recordings/inputs/meeting-input-health';
import { reopenMeetingCapture } from '@/recordings/inputs/meeting-input-store';
import { liveBackupSessions } from '@/recordings/live/backup/live-audio-backup';
import { isOver } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';
import { translateNow } from '@/recordings/translate';
import { meetingLeftNothing, meetingOwnsLiveCapture, snapshotCurrentMeetingRecovery } from './meeting-snapshot';
import { type MeetingState, useMeetingStore } from './meeting-store';
import { OPEN_MEETING_RECORDINGS_ACTION, openMeetingNoteActionId } from './recovery/meeting-rescue-actions';
import { scheduleMeetingRescue } from './recovery/meeting-rescue-schedule';

const meeting = useMeetingStore.getState;

export function meetingIsClosing({ active, finalizing }: MeetingState = meeting()): boolean {
  return active && finalizing;
}

/** Whether the meeting couldn't be put into its note. Its text is kept, and another one can begin. */
export function hasMeetingFailed(): boolean {
  const { active, insertionProgress: progress } = meeting();
  const isOff = isOver(useLiveStore.getState()) && !meetingIsClosing();
  return active && isOff && progress?.stage === 'error' && progress.transcriptSaved;
}

/** Leaves such a meeting to its rescue. */
export function retireFailedMeeting(): void {
  const { recordingId } = meeting();
  if (hasMeetingFailed() && recordingId !== null) leaveToRescue(recordingId);
}

/** Ends the meeting and keeps its text, which the rescue puts into its place later. */
export function leaveToRescue(recordingId: string): void {
  forgetLiveDeliveryEntry(recordingId);
  meeting().endMeeting({ keepRecovery: true });
  scheduleMeetingRescue();
}

/** Ends a meeting that has no text for its note, and tells the person where its sound is. */
export function endMeetingWithoutText(): void {
  const { startedAt } = meeting();
  meeting().endMeeting();
  if (startedAt === null || liveBackupSessions().length === 0) return;
  const message = translateNow('meetingRescue.keptNoText');
  const { push } = useNotificationsStore.getState();
  push({ message, context: 'meeting.noText', actionId: OPEN_MEETING_RECORDINGS_ACTION }, 'warning');
}

/** False when its text can't be kept: then the meeting isn't over. */
export async function handOffMeetingToItsNote(recordingId: string): Promise<boolean> {
  const state = meeting();
  const isRunning = () => meeting().active && meeting().recordingId === recordingId;
  if (!isRunning()) return false;
  const isKept = (await snapshotCurrentMeetingRecovery()) || state.insertionProgress?.transcriptSaved;
  if (!isRunning()) return false;
  if (isKept) {
    leaveToRescue(recordingId);
    return true;
  }
  if (meetingLeftNothing()) {
    forgetLiveDeliveryEntry(recordingId);
    endMeetingWithoutText();
    return true;
  }
  const { targetType, ownerDocumentId } = state;
  reportError('meeting.handOff', new Error(translateNow('editor.meeting.backupFailed')), {
    message: translateNow('meetingRescue.openToRetry'),
    mustSee: true,
    ...(targetType === 'document' && ownerDocumentId && { actionId: openMeetingNoteActionId(ownerDocumentId) }),
  });
  return false;
}

/** Ends the meeting that runs. An open note gets its text at once, and any other one by the rescue. It never fails. */
export async function finishMeetingAway(): Promise<void> {
  const { active, recordingId } = meeting();
  if (!active || recordingId === null) return;
  const delivery = liveDeliveryEntry(recordingId);
  if (delivery) return delivery.stop();
  if (!meetingOwnsLiveCapture(meeting()) || !meeting().claimFinalization()) return;
  try {
    if (!isOver(useLiveStore.getState())) await useLiveStore.getState().stop();
    await handOffMeetingToItsNote(recordingId);
  } catch (failure) {
    reportError('meeting.finishAway', failure, { message: personFacingMessage(failure) });
  } finally {
    if (meeting().recordingId === recordingId) meeting().releaseFinalization();
  }
}

// Notices

const NO_VOICE = 'meeting-no-voice:';

/** The buttons of a meeting's notices; undefined for any other notice. */
export function meetingNoVoiceActions(actionId: string) {
  const { active, recordingId } = meeting();
  const { status, stopping } = useLiveStore.getState();
  const isOpen = active && !meetingIsClosing();
  const whileItRuns = (run: () => unknown) => () =>
    meeting().active && meeting().recordingId === recordingId ? run() : undefined;
  const end = { labelKey: 'meetingNoVoice.end', run: whileItRuns(finishMeetingAway) } as const;

  if (actionId === RETRY_AUDIO_NOTICE_ID) {
    if (!isOpen || status !== 'recording' || stopping) return [];
    const run = whileItRuns(() => runSystemAudioRecovery(reopenMeetingCapture));
    return [{ labelKey: 'meetingSystemLost.retry', stays: true, run } as const];
  }
  if (actionId === MEETING_PAUSED_NOTICE_ID) {
    if (!isOpen || status !== 'paused') return [];
    return [{ labelKey: 'meetingPaused.resume', run: whileItRuns(useLiveStore.getState().resume) } as const, end];
  }
  if (!actionId.startsWith(NO_VOICE)) return undefined;
  if (!isOpen || actionId !== NO_VOICE + recordingId) return [];
  return [end, { labelKey: 'meetingNoVoice.keep', run: whileItRuns(snoozeNoVoice) } as const];
}
