/**
 * The snapshots of meetings that aren't in their notes yet, one list for each account. Those of a host that keeps journals stay there: they
 * outlive a browser that is killed, and find room. All others lie in local storage.
 */
import { fieldsOf, listOf, parseRecord } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { accountText } from '@/foundation/account/account-record';
import { translateNow } from '@/recordings/translate';
import { amendMeetingJournal, closeMeetingJournal } from './meeting-journal';
import { type MeetingRecoverySnapshot, meetingRecoveryIdentity, storedSnapshot } from './snapshot';

type Owner = string | null;
type Snapshots = readonly MeetingRecoverySnapshot[];

const KEY = 'qv-meeting-recovery';
const asStored = (text: string | null) => text;
const record = accountText<string | null>({ key: KEY, read: asStored });

/** By account: what its journals said when they were last read. */
const inJournals = new Map<Owner, Snapshots>();

/** Throws when what is stored can neither be read nor kept aside. */
export function readMeetingRecoveries(owner: Owner = getAccountLocalOwner()): Snapshots {
  return [...storedSnapshots(owner), ...(inJournals.get(owner) ?? [])];
}

/** Throws when storage refuses, and then changes nothing. */
export function writeMeetingRecoveries(snapshots: Snapshots, owner: Owner = getAccountLocalOwner()): void {
  const journaled = new Map((inJournals.get(owner) ?? []).map((one) => [meetingRecoveryIdentity(one), one]));
  const isJournaled = (snapshot: MeetingRecoverySnapshot) => journaled.has(meetingRecoveryIdentity(snapshot));
  store(
    snapshots.filter((snapshot) => !isJournaled(snapshot)),
    owner,
  );
  const left = snapshots.filter(isJournaled);
  inJournals.set(owner, left);
  for (const snapshot of left) {
    const identity = meetingRecoveryIdentity(snapshot);
    if (journaled.get(identity) !== snapshot) amendMeetingJournal(snapshot, owner);
    journaled.delete(identity);
  }
  for (const identity of journaled.keys()) void closeMeetingJournal(identity, owner);
}

/** For whoever has read the journals. Of a meeting that is in storage, too, the later state holds. */
export function takeJournaledMeetings(found: Snapshots, owner: Owner): void {
  const stored = new Map(storedSnapshots(owner).map((one) => [meetingRecoveryIdentity(one), one]));
  const isNews = (one: MeetingRecoverySnapshot) =>
    one.savedAt >= (stored.get(meetingRecoveryIdentity(one))?.savedAt ?? 0);
  const newer = found.filter(isNews);
  for (const one of newer) stored.delete(meetingRecoveryIdentity(one));
  store([...stored.values()], owner);
  inJournals.set(owner, newer);
}

/** For a meeting whose journal has just been written. */
export function takeJournaledMeeting(snapshot: MeetingRecoverySnapshot, owner: Owner): void {
  const identity = meetingRecoveryIdentity(snapshot);
  const others = (inJournals.get(owner) ?? []).filter((one) => meetingRecoveryIdentity(one) !== identity);
  takeJournaledMeetings([...others, snapshot], owner);
}

// Storage

function storedSnapshots(owner: Owner): Snapshots {
  const text = record.get(owner);
  if (text === null) return [];
  const stored = parseRecord(text);
  const { version, snapshots } = fieldsOf(stored);
  // An older version kept one alone.
  const items = version === 2 ? listOf(snapshots) : [stored];
  const readable = items.flatMap((item) => storedSnapshot(item) ?? []);
  const isWhole = readable.length === items.length && (version !== 2 || Array.isArray(snapshots));
  if (!isWhole) keepAside(text, readable, owner);
  return readable;
}

/** Keeps a damaged list aside, so that later meetings can be saved. */
function keepAside(text: string, readable: Snapshots, owner: Owner): void {
  try {
    accountText<string | null>({ key: KEY, part: `corrupt:${Date.now()}`, read: asStored }).store(text, owner);
    store(readable, owner);
  } catch (failure) {
    throw new Error(translateNow('liveNotice.localBackupReadFailed'), { cause: failure });
  }
}

function store(snapshots: Snapshots, owner: Owner): void {
  const text = snapshots.length > 0 ? JSON.stringify({ version: 2, snapshots }) : null;
  if (text === record.get(owner)) return;
  record.store(text, owner);
  if (record.get(owner) !== text) throw new Error(translateNow('liveNotice.localCopyUnverified'));
}
