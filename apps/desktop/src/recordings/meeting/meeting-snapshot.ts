/** Keeps the words of the meeting that runs, so that a crash takes nothing but the last moment. */
import {
  currentLiveBackupTake,
  type LiveBackupTake,
  liveBackupSessions,
} from '@/recordings/live/backup/live-audio-backup';
import { activeLiveStream, currentCaptureRun, liveGapSnapshot } from '@/recordings/live/live-run';
import { useLiveStore } from '@/recordings/live/live-store';
import { LiveStreamClient } from '@/recordings/live/stream/live-stream-client';
import { registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import { parseMissingGaps } from '@/text/transcript/meeting-audio';
import { meetingOwner, type MeetingState, useMeetingStore } from './meeting-store';
import {
  appendMeetingJournal,
  isMeetingJournalClosed,
  meetingJournalHealthy,
  meetingJournalSettled,
} from './recovery/meeting-journal';
import { markMeetingRecoveryCancelled, saveMeetingRecovery } from './recovery/meeting-recovery';
import { isWorthKeeping, type MeetingSnapshot } from './recovery/snapshot';

/** Whether the recording that runs, or was the last one, is still that of the meeting. */
export function meetingOwnsLiveCapture({ captureRun: own }: Pick<MeetingState, 'captureRun'>): boolean {
  if (!own) return true;
  const now = currentCaptureRun();
  return (
    now !== null && own.runId === now.runId && own.processId === now.processId && own.accountOwner === now.accountOwner
  );
}

export function meetingSnapshotOf(meeting: MeetingState): MeetingSnapshot {
  const { recordingId, ownerDocumentId, targetType, startedAt, renames } = meeting;
  const live = useLiveStore.getState();
  const missingGaps = parseMissingGaps([...live.untranscribedGaps, ...liveGapSnapshot()]);
  const take = currentLiveBackupTake();
  return {
    ...(recordingId !== null && { recordingId }),
    targetType,
    targetDocumentId: ownerDocumentId ?? live.targetDocumentId,
    title: live.targetTitle,
    startedAt,
    renames: Object.fromEntries(renames),
    source: live.source,
    segments: live.segments,
    interims: live.interims,
    translation: live.translation,
    recoverySessions: liveBackupSessions(),
    ...(take && { liveTake: snapshotTake(take) }),
    ...(missingGaps && { missingGaps }),
  };
}

const takes = new Map<string, NonNullable<MeetingSnapshot['liveTake']>>();

/** The same at each call, though the clocks drift apart. */
function snapshotTake({ sessionId, startedAt }: LiveBackupTake): MeetingSnapshot['liveTake'] {
  const known = takes.get(sessionId);
  if (known?.timelineStartMs !== undefined) return known;
  const passed = performance.now() - startedAt;
  const client = activeLiveStream();
  const hasTimes = client instanceof LiveStreamClient && client.capturedMs > 0;
  const take = {
    sessionId,
    startedAt: known?.startedAt ?? Math.round(Date.now() - passed),
    ...(hasTimes && { timelineStartMs: Math.round(client.timelineNowMs - passed) }),
  };
  takes.set(sessionId, take);
  return take;
}

/** Whether nothing was said, and no sound waits to be written down. */
export function meetingLeftNothing(): boolean {
  const { segments, interims, untranscribedGaps } = useLiveStore.getState();
  const gaps = untranscribedGaps.length + liveGapSnapshot().length;
  return segments.length === 0 && interims.length === 0 && gaps === 0;
}

/** The meeting of an account that is being left, while its recording ends. */
let leaving: MeetingState | null = null;

/** Keeps a meeting for the account that is left until `work` has ended, so that its last words still go there. */
export async function keepMeetingOfLeftAccount(meeting: MeetingState, work: Promise<unknown>): Promise<void> {
  leaving = meeting;
  await work.finally(() => {
    if (leaving === meeting) leaving = null;
  });
}

/** Ends once all that was said in the meeting that runs outlives a crash. False when there is nothing, or it can't be kept. */
export async function snapshotCurrentMeetingRecovery(): Promise<boolean> {
  const running = useMeetingStore.getState();
  const meeting = running.active ? running : leaving;
  return meeting !== null && meetingOwnsLiveCapture(meeting) && keep(meetingSnapshotOf(meeting), meetingOwner(meeting));
}

/** Keeps the snapshot in the meeting's journal, or else in storage. False if it isn't kept. */
async function keep(snapshot: MeetingSnapshot, owner: string | null): Promise<boolean> {
  const { recordingId } = snapshot;
  if (!isWorthKeeping(snapshot)) return false;
  if (recordingId && appendMeetingJournal(snapshot, owner)) {
    await meetingJournalSettled();
    // One that was closed meanwhile has its text in its note.
    if (meetingJournalHealthy(recordingId) || isMeetingJournalClosed(recordingId)) return true;
  }
  return saveMeetingRecovery(snapshot, owner);
}

/** False when it can't be kept. */
export function cancelCurrentMeetingRecovery(): boolean {
  const meeting = useMeetingStore.getState();
  if (!meeting.active || !meetingOwnsLiveCapture(meeting)) return false;
  return markMeetingRecoveryCancelled(meetingSnapshotOf(meeting), meetingOwner(meeting));
}

// The journal

const JOURNAL_DELAY_MS = 1500;

/** Writes what is said, and who said it, a moment later, or at once when the window hides or closes. */
export function journalMeetings(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const write = () => {
    clearTimeout(timer);
    timer = undefined;
    return snapshotCurrentMeetingRecovery();
  };
  const noteChange = () => {
    const meeting = useMeetingStore.getState();
    if (meeting.active && meetingOwnsLiveCapture(meeting)) timer ??= setTimeout(write, JOURNAL_DELAY_MS);
  };
  useLiveStore.subscribe(noteChange);
  useMeetingStore.subscribe(({ renames }, before) => {
    if (renames !== before.renames) noteChange();
  });
  registerDocumentsFlushHook(() => (timer === undefined ? undefined : write()), 'at-once');
}
