/**
 * Brings meetings back that didn't end as they should: the page died, or the computer, or their note was closed. Each pass takes what is
 * left, and leaves what can't be had now for a later one.
 */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { formatClockTime } from '@/foundation/i18n/number-date-labels';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { translateNow } from '@/recordings/translate';
import { missingGapMinutes } from '@/text/transcript/meeting-audio';
import { transcriptOfMeeting } from '../meeting-transcript';
import { hasMeetingJournal } from './meeting-journal';
import { adoptMeetingJournals } from './meeting-journal-adoption';
import {
  cancelledMeeting,
  clearMeetingRecoveryIfIdentity,
  patchMeetingRecovery,
  pruneCancelledMeetingRecoveries,
} from './meeting-recovery';
import { continueMeetingActionId, OPEN_MEETING_RECORDINGS_ACTION } from './meeting-rescue-actions';
import { readMeetingRecoveries } from './recovery-list';
import { bringBack, type Landing, type Rescue } from './rescue-places';
import { asOnlyRescuer, findRunningMeetings, type RunningMeeting } from './running-meetings';
import { type MeetingRecoverySnapshot, meetingRecoveryIdentity } from './snapshot';

const NONE: RunningMeeting = { active: false, recordingId: null };

/** Gives how many are left for later. */
export async function recoverOrphanedMeetings({ active, recordingId }: RunningMeeting = NONE): Promise<number> {
  // Read once for the whole pass. Each round of the loop compares it with the account that is
  // signed in by then.
  const owner = getAccountLocalOwner();
  try {
    // When asOnlyRescuer gives no number, one counts as left, so that the schedule comes again. A
    // failure of the whole pass is treated the same way.
    return (await asOnlyRescuer(() => rescueAll())) ?? 1;
  } catch (failure) {
    reportError('meeting.recover', failure);
    return 1;
  }

  async function rescueAll(): Promise<number> {
    const runsElsewhere = await findRunningMeetings();
    const isRunning = (id: string) => (active && id === recordingId) || runsElsewhere(id);
    // Has to come before the list is read below, since a meeting that broke off may so far exist
    // only in its journal.
    if (hasMeetingJournal()) await adoptMeetingJournals(owner, isRunning);
    pruneCancelledMeetingRecoveries(owner);
    let left = 0;
    for (const snapshot of readMeetingRecoveries(owner)) {
      if (owner !== getAccountLocalOwner()) return left;
      const { cancelledAt, recordingId: id } = snapshot;
      // Neither kind counts as left: a cancelled one waits for the person, and a running one isn't
      // in need of rescue.
      if (cancelledAt !== undefined || (id !== undefined && isRunning(id))) continue;
      // It may be the one that runs.
      const isUnsure = active && id === undefined;
      if (isUnsure || !(await rescueMeetingSnapshot(snapshot, owner))) left += 1;
    }
    return left;
  }
}

/** False when it is left for later. */
export async function rescueMeetingSnapshot(
  snapshot: MeetingRecoverySnapshot,
  owner: string | null,
  isAskedFor = false,
): Promise<boolean> {
  const { turns } = transcriptOfMeeting(snapshot, snapshot.savedAt).section;
  // With neither turns nor gaps there is nothing to bring back, and clearing it counts as done.
  // Gaps alone go on, so that the person hears how much text is missing.
  if (turns.length === 0 && !snapshot.missingGaps?.length) {
    clearMeetingRecoveryIfIdentity(meetingRecoveryIdentity(snapshot), owner);
    return true;
  }
  /** A new note may give the meeting another identity. */
  let current = snapshot;
  // Reads storage anew at each call, since the meeting may be cleared or replaced while the rescue
  // waits for something.
  const isKept = () => {
    const identity = meetingRecoveryIdentity(current);
    return readMeetingRecoveries(owner).some((one) => meetingRecoveryIdentity(one) === identity);
  };
  const rescue: Rescue = {
    snapshot,
    isAskedFor,
    // When one of these errors reaches the catch below, the same condition is found again there.
    // It is then only logged and doesn't count as a failed rescue.
    check() {
      if (owner !== getAccountLocalOwner()) throw new Error('Meeting recovery account changed');
      if (!isKept()) throw new Error('Meeting recovery was superseded');
    },
    // Stores the progress and moves on to the patched snapshot. With the old one, the look-ups,
    // the clearing and the count of failures could search for an identity that is no longer in the
    // list.
    note: (progress) => void (current = patchMeetingRecovery(current, progress, owner)),
  };
  try {
    const end = await bringBack(rescue);
    if ('openTitle' in end) {
      tellItWaits(snapshot, end.openTitle);
      return false;
    }
    // Only after bringBack has returned. Up to here a failure leaves the meeting stored for
    // another pass.
    clearMeetingRecoveryIfIdentity(meetingRecoveryIdentity(current), owner);
    announce(snapshot, end, isAskedFor);
    if (isAskedFor) end.open();
    return true;
  } catch (failure) {
    // A request by the person, a change of account or a meeting that is gone is no failed attempt.
    // Without a connection it isn't one either, so hours offline don't use up the five.
    if (isAskedFor || owner !== getAccountLocalOwner() || !isKept()) logErrorOnly('meeting.recover', failure);
    else if (isOffline(failure)) tellOffline(snapshot, failure);
    else countFailure(current, owner, failure);
    return false;
  }
}

/** For a person who wants a cancelled meeting in its note after all. Fails when that isn't possible now. */
export async function insertCancelledMeeting(recordingId: string): Promise<void> {
  const owner = getAccountLocalOwner();
  // cancelledMeeting throws by itself when the meeting isn't kept any more. The error below covers
  // a rescue that failed or has to wait for an open note.
  const isInserted = await rescueMeetingSnapshot(cancelledMeeting(recordingId, owner), owner, true);
  if (!isInserted) throw new PersonFacingError(translateNow('editor.meeting.cancelledInsertFailed'));
}

// What the person is told

const CONTEXT = 'meeting.rescue';
const GAVE_UP = 'meeting.rescueGaveUp';
const push = useNotificationsStore.getState().push;

/** Of those of which the person knows already, in this window. */
const toldWaiting = new Set<string>();
/**
 * Neither set is emptied here, so a meeting is mentioned once per window however many passes
 * follow.
 */
const toldOffline = new Set<string>();

function tellItWaits(snapshot: MeetingRecoverySnapshot, title: string): void {
  const identity = meetingRecoveryIdentity(snapshot);
  if (toldWaiting.has(identity)) return;
  toldWaiting.add(identity);
  push({ message: translateNow('meetingRescue.waitingNoteClosed', { title }), context: CONTEXT }, 'info');
}

function announce(snapshot: MeetingRecoverySnapshot, landing: Landing, isAskedFor: boolean): void {
  const { stoppedAt, source, missingGaps } = snapshot;
  const { messageKey, actionId, noteId } = landing;
  const minutes = missingGapMinutes(missingGaps);
  const missing = minutes > 0 ? translateNow('liveOffline.missingText', { minutes }) : undefined;
  // Without a known stop, or when the person asked, a short message is enough; missing minutes
  // take its place and make it a warning. Otherwise the time of the stop comes first and the
  // missing minutes are added to it.
  if (stoppedAt === undefined || isAskedFor) {
    push({ message: missing ?? translateNow(messageKey), context: CONTEXT, actionId }, missing ? 'warning' : 'success');
    return;
  }
  const time = formatClockTime(stoppedAt, useSettingsStore.getState().uiLanguage);
  const message = [translateNow('meetingRescue.recordingStopped', { time }), missing].filter(Boolean).join(' ');
  // The two values must match those that meetingRescueAction accepts in the id. Every source but
  // system counts as presencial.
  const type = source === 'system' ? 'virtual' : 'presencial';
  push({ message, context: CONTEXT, actionId: noteId ? continueMeetingActionId(type, noteId) : actionId }, 'warning');
}

// Failures

function isOffline(failure: unknown): boolean {
  // fetch rejects with a TypeError when no answer comes, in words that differ between browsers.
  // The message is checked because navigator.onLine can be true without a working connection.
  const isLineError = failure instanceof TypeError && /failed to fetch|network/i.test(failure.message);
  return !navigator.onLine || isLineError;
}

function tellOffline(snapshot: MeetingRecoverySnapshot, failure: unknown): void {
  const identity = meetingRecoveryIdentity(snapshot);
  if (!toldOffline.has(identity)) reportError('meeting.recover', failure);
  toldOffline.add(identity);
}

/**
 * If nothing asks for a pass sooner and the schedule starts at its first step, the fifth failure
 * comes after waits of 15, 30, 60 and 120 seconds, 225 in all.
 */
const MEETING_RESCUE_MAX_FAILURES = 5;

/** Counts a failed rescue. After the last one it is left to the person. */
function countFailure(snapshot: MeetingRecoverySnapshot, owner: string | null, failure: unknown): void {
  const failures = (snapshot.rescueFailures ?? 0) + 1;
  // Only the first failure is shown to the person; the second to fourth are merely logged.
  if (failures === 1) reportError('meeting.recover', failure, { message: translateNow('meetingRescue.saveFailed') });
  else logErrorOnly('meeting.recover', failure);
  const isLast = failures >= MEETING_RESCUE_MAX_FAILURES;
  try {
    // Count and marks go into one write. With the fifth failure, cancelledAt takes the meeting out
    // of later passes and keptAt keeps it from being pruned.
    patchMeetingRecovery(snapshot, { rescueFailures: failures, ...(isLast && asKept(snapshot)) }, owner);
  } catch (lost) {
    reportError('meeting.recoverCount', lost);
    // Without the stored marks the meeting isn't set aside, so nobody is told that it was.
    return;
  }
  if (isLast) {
    const message = translateNow('meetingRescue.gaveUp');
    push({ message, context: GAVE_UP, actionId: OPEN_MEETING_RECORDINGS_ACTION }, 'error');
  }
}

/**
 * The defaults fill in only what is undefined, so a meeting cancelled or kept earlier retains its
 * times.
 */
function asKept({ cancelledAt = Date.now(), keptAt = Date.now() }: MeetingRecoverySnapshot) {
  return { cancelledAt, keptAt };
}

/** Keeps a meeting of which there is sound and no text. For its screen. False when it isn't there any more. */
export function keepMeetingInLocalRecordings(recordingId: string, owner: string | null): boolean {
  try {
    // Looks only in the list. A meeting that is still just in its journal gives false until it has
    // been adopted.
    const snapshot = readMeetingRecoveries(owner).find((one) => one.recordingId === recordingId);
    if (!snapshot) return false;
    patchMeetingRecovery(snapshot, asKept(snapshot), owner);
    const message = translateNow('meetingRescue.keptNoText');
    push({ message, context: GAVE_UP, actionId: OPEN_MEETING_RECORDINGS_ACTION }, 'warning');
    return true;
  } catch (failure) {
    reportError('meeting.keepLocal', failure);
    return false;
  }
}
