/**
 * Starts a meeting in a note, a task or a card: one start at a time, which first waits for what still ends. All that follows a meeting
 * for as long as the page lives is connected here, too.
 */
import { MEETING_APP_NAMES } from '@/domain/meeting-links';
import { beforeAccountChange } from '@/foundation/account/account-session';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { registerNotificationActions } from '@/foundation/failures/notifications';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { languageOrUiDefault } from '@/foundation/i18n/codes';
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import {
  clearCaptureStartIssue,
  showCaptureStartIssue,
  type StartIssueNotice,
  withStartStepTimeout,
} from '@/recordings/audio/capture-start-failure';
import { setNoticeActionResolver } from '@/recordings/audio/meeting-notices';
import { setMeetingAppProvider, setMeetingRecordingIdProvider } from '@/recordings/inputs/meeting-input-health';
import { resetLiveBackupSessions } from '@/recordings/live/backup/live-audio-backup';
import { setLiveCloseHook, setLiveGuardStopHook } from '@/recordings/live/live-hooks';
import { renameLiveProcess } from '@/recordings/live/live-process-row';
import { abandonGapRecovery, type CaptureRun, currentCaptureRun } from '@/recordings/live/live-run';
import { isOver, isRecording, type LiveSource } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';
import { markMicOfferEligible } from '@/recordings/live/live-wiring';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { translateNow } from '@/recordings/translate';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { type MeetingType, useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { finishMeetingAway, meetingIsClosing, meetingNoVoiceActions, retireFailedMeeting } from './meeting-finish';
import {
  journalMeetings,
  keepMeetingOfLeftAccount,
  meetingOwnsLiveCapture,
  snapshotCurrentMeetingRecovery,
} from './meeting-snapshot';
import { type MeetingJoinLink, meetingOwner, useMeetingStartStore, useMeetingStore } from './meeting-store';
import { meetingJournalSettled } from './recovery/meeting-journal';
import { setMeetingRescueState } from './recovery/meeting-rescue-schedule';
import { holdRunningMeeting } from './recovery/running-meetings';
import type { MeetingTarget } from './recovery/snapshot';

export interface MeetingStart {
  /** Saves what the meeting belongs to, and gives its id. Nothing when that can't be saved. */
  readonly persistNote: () => Promise<string | null | undefined>;
  /** Said in that case. */
  readonly needsSaveMsg: string;
  readonly title: string;
  readonly targetType?: MeetingTarget;
  /** What shows the meeting: by default the same as its target. */
  readonly ownerPanelId?: string;
  readonly anchorPos?: number | null;
  readonly joinLink?: MeetingJoinLink | null;
  /** Puts the meeting's block there. */
  readonly attachAnchor?: (recordingId: string, targetId: string, anchorPos: number | null) => void;
  /** False once it is no longer wanted there. */
  readonly stillCurrent?: () => boolean;
  readonly askedFrom?: string;
  /** For what the person should read when it didn't start. */
  readonly onError: (message: string) => void;
  /** Hears that another start is under way. */
  readonly onNotice?: (message: string) => void;
}

const NOTE_SAVE_WAIT_MS = 15_000;
const CLOSE_WAIT_MS = 300_000;
/** Who presses twice needs no notice. */
const NOTICE_DELAY_MS = 400;

const live = useLiveStore.getState;
const meeting = useMeetingStore.getState;

/** Since when a start is under way. */
let startingSince: number | null = null;

/** Why the next start has to wait; null when none is under way, or one that has only just begun. */
export function meetingStartNotice(): string | null {
  if (startingSince === null || Date.now() - startingSince < NOTICE_DELAY_MS) return null;
  const { waiting } = useMeetingStartStore.getState();
  if (waiting === 'previous') return translateNow('meetingRescue.waitingPrevious');
  if (waiting === 'previous-recording') return translateNow('captureStart.previousRecording.waiting');
  return translateNow('captureStart.meeting.starting');
}

/** The account changed while a meeting started. Nobody needs to hear of it. */
class AccountChanged extends Error {}

/** Ends once it records. It never fails: what does is told through the options, or as the issue of a start. */
export async function startMeeting(type: MeetingType, start: MeetingStart): Promise<void> {
  clearCaptureStartIssue();
  if (startingSince !== null) {
    const notice = meetingStartNotice();
    if (notice) (start.onNotice ?? start.onError)(notice);
    return;
  }
  retireFailedMeeting();
  if (meeting().active && !meetingIsClosing()) return;

  const owner = currentApiTokenOwner();
  const check = () => {
    if (owner !== currentApiTokenOwner()) throw new AccountChanged();
  };
  const wait = (waiting: 'starting' | 'previous' | 'previous-recording') => useMeetingStartStore.setState({ waiting });
  startingSince = Date.now();
  useMeetingStartStore.setState({ waiting: 'starting', askedFrom: start.askedFrom ?? null });
  let targetId: string | null = null;
  try {
    if (meetingIsClosing()) {
      abandonGapRecovery();
      wait('previous');
      await meetingClosed();
      wait('starting');
      check();
      retireFailedMeeting();
      if (meeting().active) return start.onError(translateNow('editor.meeting.alreadyActive'));
      if (start.stillCurrent?.() === false) return start.onError(translateNow('meetingRescue.startAgain'));
    }
    const saving = start.persistNote();
    targetId = (await withStartStepTimeout(saving, NOTE_SAVE_WAIT_MS, 'note', 'captureStart.noteSave.detail')) ?? null;
    check();
    if (targetId === null) return start.onError(start.needsSaveMsg);
    // What is recorded without a note gets one of its own, and none of it comes into the meeting's.
    if (!isOver(live())) void live().stop();
    if (live().stopping) {
      wait('previous-recording');
      await live().waitForPreviousClose('meeting');
      wait('starting');
      check();
    }
    begin(type, start, targetId);
    await live().waitForPreviousClose('meeting');
    check();
    // The person has cancelled it meanwhile, and nobody would ever end its recording.
    if (!meeting().active) return;
    await live().start();
    check();
    confirmStart(start);
  } catch (failure) {
    if (failure instanceof AccountChanged) return;
    if (meeting().active) meeting().endMeeting();
    tellNotStarted(type, start, targetId, failure);
  } finally {
    startingSince = null;
    useMeetingStartStore.setState({ waiting: null, askedFrom: null });
  }
}

/** Ends as soon as no meeting is on its way to its end, or that has taken too long. */
function meetingClosed(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stop();
      resolve();
    };
    const timer = setTimeout(end, CLOSE_WAIT_MS);
    const stop = useMeetingStore.subscribe((state) => {
      if (!meetingIsClosing(state)) end();
    });
  });
}

function begin(type: MeetingType, start: MeetingStart, targetId: string): void {
  const { title, targetType = 'document', ownerPanelId = targetId, anchorPos = null, joinLink = null } = start;
  const recordingId = `rec-${crypto.randomUUID()}`;
  const { translationEnabled: enabled, translationSourceLanguage, translationTargetLanguage } = meeting();
  const { translateTo, uiLanguage } = useSettingsStore.getState();
  const { source, setSource, setTargetDocument, configureMeetingTranslation } = live();
  const sourceBefore = earlierSource ?? source;
  // Until the meeting has begun, nothing is over that would bring the source back.
  earlierSource = null;
  startRun = null;
  setSource(type === 'virtual' ? 'system' : 'mic', { mixMicWithSystem: type === 'virtual' });
  setTargetDocument(targetId, title);
  configureMeetingTranslation({
    enabled,
    targetLanguage: translationTargetLanguage || languageOrUiDefault(translateTo, uiLanguage),
    sourceLanguage: useTranscriptionStore.getState().language || translationSourceLanguage,
    sessionId: recordingId,
  });
  meeting().beginMeeting({
    type,
    recordingId,
    targetType,
    ownerDocumentId: targetId,
    ownerPanelId,
    anchorPos,
    joinLink,
  });
  earlierSource = sourceBefore;
  start.attachAnchor?.(recordingId, targetId, anchorPos);
  resetLiveBackupSessions();
}

function confirmStart({ joinLink }: MeetingStart): void {
  const { status, stopping, error, startIssue } = live();
  // Who ends it while it starts is told of no failure.
  if (meetingIsClosing()) return;
  if (status === 'idle' || stopping) return meeting().endMeeting();
  if (!isRecording({ status })) {
    throw Object.assign(new Error(error ?? translateNow('liveNotice.captureStartFailed')), { startIssue });
  }
  startRun = currentCaptureRun();
  useMeetingStore.setState({ startedAt: Date.now(), captureRun: startRun });
  if (joinLink) void openMeetingJoinLink(joinLink);
  markMicOfferEligible();
}

function tellNotStarted(
  type: MeetingType,
  { onError, joinLink }: MeetingStart,
  documentId: string | null,
  failure: unknown,
): void {
  const { startIssue } = failure as { readonly startIssue?: StartIssueNotice | null };
  const message = personFacingMessage(failure);
  if (!startIssue) reportError('meeting.start', failure);
  if (!startIssue && documentId === null) return onError(message);
  const title = translateNow('captureStart.meeting.notStarted');
  showCaptureStartIssue({
    kind: 'meeting',
    documentId,
    notice: startIssue ?? { issue: 'unknown', title, detail: message },
    retry: () => useNotesActionsStore.getState().requestMeeting(type, joinLink?.url),
  });
}

/** The link may hold a passcode, so nothing of it goes into a report. */
async function openMeetingJoinLink({ app, url }: MeetingJoinLink): Promise<void> {
  const { openExternal } = getDesktopBridge() ?? {};
  try {
    if (!openExternal) throw new Error('MEETING_LINK_OPEN_UNAVAILABLE');
    await openExternal(url);
  } catch {
    const message = translateNow('meetingLink.openFailed', { app: MEETING_APP_NAMES[app] });
    reportError('meeting.link.open', new Error('MEETING_LINK_OPEN_UNAVAILABLE'), { message });
  }
}

/** For a notice: shows the meeting where it is recorded. */
export function openMeetingFromNotice(): void {
  const { active, ownerDocumentId, targetType } = meeting();
  if (!active) return;
  if (ownerDocumentId !== null && targetType === 'document') openNoteOnNotesPage(ownerDocumentId);
  useMeetingStore.setState({ minimized: false, revealRequestedAt: Date.now() });
}

/** Takes over the new id of the meeting's note. */
export function rebindMeetingDocument(oldId: string, newId: string): void {
  const state = meeting();
  const { targetType, ownerDocumentId, ownerPanelId } = state;
  if (oldId === newId || targetType !== 'document' || ownerDocumentId !== oldId) return;
  useMeetingStore.setState({ ownerDocumentId: newId, ...(ownerPanelId === oldId && { ownerPanelId: newId }) });
  const { targetDocumentId, targetTitle, setTargetDocument } = live();
  if (targetDocumentId === oldId) setTargetDocument(newId, targetTitle);
  const run = state.captureRun ?? currentCaptureRun();
  if (!run) return;
  const { setOwner, setProcessActions } = useProcessesStore.getState();
  setOwner(run.processId, newId);
  setProcessActions(run.processId, { navigate: () => openNoteOnNotesPage(newId) });
}

// The source of the recordings before

/** Null when none has to come back. */
let earlierSource: LiveSource | null = null;
let startRun: CaptureRun | null = null;

/** Sets the source of recordings back once the meeting's own is over, unless another one has begun. */
function restoreSourceAfterMeeting(): void {
  if (earlierSource === null || meeting().active) return;
  const isOther = startRun !== null && !meetingOwnsLiveCapture({ captureRun: startRun });
  if (!isOther && !isOver(live())) return;
  const source = earlierSource;
  earlierSource = null;
  startRun = null;
  if (!isOther && live().source !== source) live().setSource(source);
}

// Connections

/**
 * Ends the meeting at a change of account. Its last words still go to the account that is left, and the next one sees
 * none of them.
 */
function leaveAccount(): void {
  const state = meeting();
  const { active, captureRun } = state;
  if (active && meetingOwnsLiveCapture(state) && meetingOwner(state) === currentApiTokenOwner()) {
    void keepMeetingOfLeftAccount({ ...state, captureRun: captureRun ?? currentCaptureRun() }, live().stop());
  }
  meeting().endMeeting({ keepRecovery: true });
  meeting().closeSummary();
  useMeetingStore.setState({ renames: new Map(), typeMenuOpen: false });
}

let letGo: (() => void) | undefined;

useMeetingStore.subscribe(({ recordingId }, before) => {
  restoreSourceAfterMeeting();
  if (recordingId === before.recordingId) return;
  letGo?.();
  letGo = recordingId === null ? undefined : holdRunningMeeting(recordingId);
});
useLiveStore.subscribe(restoreSourceAfterMeeting);
journalMeetings();
beforeAccountChange(leaveAccount);
// The app may end once the journal has the last words.
registerDocumentsFlushHook(meetingJournalSettled);
onDocumentIdAlias(rebindMeetingDocument);
setLiveCloseHook(snapshotCurrentMeetingRecovery);
setLiveGuardStopHook(() => (meeting().active ? finishMeetingAway() : live().stop()));
setNoticeActionResolver(meetingNoVoiceActions);
registerNotificationActions((actionId) => {
  const [first] = meetingNoVoiceActions(actionId) ?? [];
  return first && { labelKey: first.labelKey, run: () => void first.run() };
});
setMeetingRescueState(() => ({ active: meeting().active, recordingId: meeting().recordingId }));
setMeetingRecordingIdProvider(() => (meeting().active ? meeting().recordingId : null));
setMeetingAppProvider(() => {
  const { active, joinLink } = meeting();
  return active && joinLink ? MEETING_APP_NAMES[joinLink.app] : null;
});

// People often name a note while the meeting in it runs.
useDocumentsStore.subscribe(({ currentDocument: note }) => {
  const { targetDocumentId, targetTitle, setTargetDocument } = live();
  const isNamed = meeting().active && note?.id === targetDocumentId && note.title.trim() !== (targetTitle ?? '');
  if (!note || !isNamed) return;
  setTargetDocument(note.id, note.title);
  const run = currentCaptureRun();
  if (run) renameLiveProcess(run.processId, note.title);
});
