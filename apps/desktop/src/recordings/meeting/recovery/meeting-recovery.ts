/**
 * What this device keeps of meetings whose text isn't in its note yet. One that the person cancelled stays for thirty days, in case they
 * think better of it.
 */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { consolidateUnlinkedRecordings } from '@/recordings/live/backup/live-audio-backup';
import { translateNow } from '@/recordings/translate';
import { appendMeetingJournal, closeMeetingJournal } from './meeting-journal';
import { readMeetingRecoveries, takeJournaledMeeting, writeMeetingRecoveries } from './recovery-list';
import {
  isWorthKeeping,
  type MeetingRecoverySnapshot,
  meetingRecoveryIdentity,
  type MeetingSnapshot,
} from './snapshot';

type Owner = string | null;

// Saving

/** Saves the meeting's text in storage. False when there is nothing to save, or storage refuses. */
export function saveMeetingRecovery(snapshot: MeetingSnapshot, owner?: Owner): boolean {
  return attempt('meeting.recoverySnapshot', false, () => isWorthKeeping(snapshot) && save(snapshot, owner));
}

function save(snapshot: MeetingSnapshot, owner: Owner | undefined): true {
  const identity = meetingRecoveryIdentity(snapshot);
  const all = readMeetingRecoveries(owner);
  const earlier = all.find((one) => meetingRecoveryIdentity(one) === identity);
  const { bodyPersisted, ...fresh } = snapshot;
  const isPersisted = bodyPersisted ?? (earlier?.bodyPersisted && isSameText(earlier, snapshot));
  const next: MeetingRecoverySnapshot = {
    ...(earlier && pick(earlier, 'cancelledAt', 'keptAt')),
    ...fresh,
    ...(isPersisted && { bodyPersisted: true }),
    version: 1,
    savedAt: Date.now(),
  };
  writeMeetingRecoveries(earlier ? all.map((one) => (one === earlier ? next : one)) : [...all, next], owner);
  return true;
}

/** Whether two snapshots have the same text, so that the note still has all of it. */
function isSameText(earlier: MeetingSnapshot, next: MeetingSnapshot): boolean {
  const told = ({ targetDocumentId, targetType = 'document', source, segments, renames }: MeetingSnapshot) =>
    JSON.stringify([targetDocumentId, targetType, source, segments, renames]);
  return told(earlier) === told(next);
}

function pick<Value extends object, Name extends keyof Value>(value: Value, ...names: readonly Name[]) {
  return Object.fromEntries(names.flatMap((name) => (value[name] === undefined ? [] : [[name, value[name]]])));
}

// Finding and changing

/** What is kept of a meeting; without an id, of the last one. For the screen that offers it again. */
export function loadMeetingRecovery(owner?: Owner, recordingId?: string): MeetingRecoverySnapshot | null {
  return attempt('meeting.recoveryRead', null, () => {
    const all = readMeetingRecoveries(owner);
    return (recordingId === undefined ? all.at(-1) : all.find((one) => one.recordingId === recordingId)) ?? null;
  });
}

/** Notes how far the rescue of a meeting has come. Throws when it is gone, or another account is here. */
export function patchMeetingRecovery(snapshot: MeetingSnapshot, fields: Partial<MeetingSnapshot>, owner?: Owner) {
  const identity = meetingRecoveryIdentity(snapshot);
  const all = readMeetingRecoveries(owner);
  const stored = all.find((one) => meetingRecoveryIdentity(one) === identity);
  if (!stored) throw new Error('Meeting recovery was superseded');
  const next = { ...stored, ...fields };
  writeMeetingRecoveries(
    all.map((one) => (one === stored ? next : one)),
    owner,
  );
  return next;
}

/** For a meeting whose text is in its place. True when something of it was kept here. */
export function clearMeetingRecoveryIfIdentity(identity: string | null, owner?: Owner): boolean {
  if (!identity) return false;
  return attempt('meeting.recoveryClear', false, () => {
    void closeMeetingJournal(identity, owner ?? getAccountLocalOwner());
    const all = readMeetingRecoveries(owner);
    const left = all.filter((one) => meetingRecoveryIdentity(one) !== identity);
    if (left.length < all.length) writeMeetingRecoveries(left, owner);
    return left.length < all.length;
  });
}

// Cancelled ones

const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

function retentionMs(): number | null {
  return useSettingsStore.getState().recoveryRetention === 'forever' ? null : KEPT_MS;
}

/** Null for one that stays. */
export function cancelledMeetingDeletesAt(
  { cancelledAt, keptAt }: MeetingSnapshot,
  retention: number | null = retentionMs(),
): number | null {
  return cancelledAt === undefined || keptAt !== undefined || retention === null ? null : cancelledAt + retention;
}

function isExpired(snapshot: MeetingSnapshot, now: number): boolean {
  const deletesAt = cancelledMeetingDeletesAt(snapshot);
  return deletesAt !== null && deletesAt <= now;
}

/** False when it can't be kept. */
export function markMeetingRecoveryCancelled(
  snapshot: MeetingSnapshot,
  owner: Owner = getAccountLocalOwner(),
): boolean {
  const now = Date.now();
  return attempt('meeting.recoveryCancel', false, () => {
    const identity = meetingRecoveryIdentity(snapshot);
    const all = readMeetingRecoveries(owner);
    const earlier = all.find((one) => meetingRecoveryIdentity(one) === identity && !isExpired(one, now));
    const cancelledAt = earlier?.cancelledAt ?? snapshot.cancelledAt ?? now;
    const cancelled: MeetingRecoverySnapshot = { ...snapshot, cancelledAt, version: 1, savedAt: now };
    if (appendMeetingJournal(cancelled, owner)) takeJournaledMeeting(cancelled, owner);
    else writeMeetingRecoveries([...all.filter((one) => meetingRecoveryIdentity(one) !== identity), cancelled], owner);
    pruneCancelledMeetingRecoveries(owner, now);
    return true;
  });
}

/** Gives how many were old enough to go. */
export function pruneCancelledMeetingRecoveries(owner?: Owner, now = Date.now()): number {
  return attempt('meeting.recoveryPrune', 0, () => {
    const all = readMeetingRecoveries(owner);
    const expired = all.filter((one) => isExpired(one, now));
    if (expired.length === 0) return 0;
    writeMeetingRecoveries(
      all.filter((one) => !expired.includes(one)),
      owner,
    );
    forgetSound(expired);
    return expired.length;
  });
}

function forgetSound(snapshots: readonly MeetingSnapshot[]): void {
  const sessions = snapshots.flatMap(({ recoverySessions }) => recoverySessions);
  if (sessions.length > 0) void consolidateUnlinkedRecordings(sessions);
}

export function listCancelledMeetingRecoveries(owner?: Owner): readonly MeetingRecoverySnapshot[] {
  const now = Date.now();
  return attempt('meeting.recoveryRead', [], () =>
    readMeetingRecoveries(owner).filter((one) => one.cancelledAt !== undefined && !isExpired(one, now)),
  );
}

/** Throws when it isn't among the cancelled ones. */
export function cancelledMeeting(recordingId: string, owner?: Owner): MeetingRecoverySnapshot {
  const found = listCancelledMeetingRecoveries(owner).find((one) => one.recordingId === recordingId);
  if (!found) throw new Error(translateNow('editor.meeting.cancelledMissing'));
  return found;
}

/** Keeps a meeting until the person deletes it. For the notice that it was cancelled. Gives it as it was. */
export function keepCancelledMeetingRecovery(recordingId: string, owner?: Owner): MeetingRecoverySnapshot {
  const snapshot = cancelledMeeting(recordingId, owner);
  patchMeetingRecovery(snapshot, { keptAt: Date.now() }, owner);
  return snapshot;
}

/** The meeting to which a file of sound belongs. */
export function cancelledMeetingForRecording(
  path: string,
  snapshots: readonly MeetingRecoverySnapshot[],
): MeetingRecoverySnapshot | null {
  const name = path.split(/[/\\]/).at(-1) ?? '';
  const isOf = ({ recordingId, recoverySessions }: MeetingSnapshot) =>
    recordingId !== undefined && recoverySessions.some((id) => name.includes(`-${fileToken(id)}.`));
  return snapshots.find(isOf) ?? null;
}

/** An id as the host writes it into the name of a file. */
function fileToken(id: string): string {
  const token = id.replace(/[^\w.-]+/g, '-').replace(/^-+|-+$/g, '');
  return token.slice(0, 80) || 'recording';
}

/** Forgets the meeting of a file that the person deletes. For the list of local recordings. */
export function forgetCancelledMeetingForRecording(path: string, owner?: Owner): void {
  attempt('meeting.recoveryForget', undefined, () => {
    const found = cancelledMeetingForRecording(path, listCancelledMeetingRecoveries(owner));
    if (found) clearMeetingRecoveryIfIdentity(meetingRecoveryIdentity(found), owner);
  });
}

/** The text of a meeting, a line for each segment. For the list of local recordings. */
export function cancelledMeetingText({ segments, interims }: MeetingSnapshot): string {
  const said = segments.map(
    ({ translated_text: translation, source_text: source, text }) => translation || source || text,
  );
  return [...said, ...interims.map(({ text }) => text)]
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n');
}

function attempt<Result>(context: string, otherwise: Result, step: () => Result): Result {
  try {
    return step();
  } catch (failure) {
    reportError(context, failure);
    return otherwise;
  }
}
