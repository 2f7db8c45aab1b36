/**
 * The snapshots of meetings that aren't in their notes yet, one list for each account. They lie in local storage, which holds about
 * twelve hours of talk; what finds no room there stays in its journal on the disk.
 */
import { fieldsOf, listOf, parseRecord } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { accountText } from '@/foundation/account/account-record';
import { translateNow } from '@/recordings/translate';
import { amendMeetingJournal, closeMeetingJournal } from './meeting-journal';
import {
  type MeetingRecoverySnapshot,
  meetingRecoveryIdentity,
  type MeetingSnapshot,
  storedSnapshot,
} from './snapshot';

type Owner = string | null;
type Snapshots = readonly MeetingRecoverySnapshot[];

const KEY = 'qv-meeting-recovery';
const asStored = (text: string | null) => text;
const record = accountText<string | null>({ key: KEY, read: asStored });

/** By account: those that only their journals have. */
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

/** For one that storage has no room for, while its journal has all of it. An older state of it leaves storage. */
export function leaveInJournal(snapshot: MeetingRecoverySnapshot, owner: Owner): void {
  const identity = meetingRecoveryIdentity(snapshot);
  const isOther = (one: MeetingSnapshot) => meetingRecoveryIdentity(one) !== identity;
  store(storedSnapshots(owner).filter(isOther), owner);
  inJournals.set(owner, [...(inJournals.get(owner) ?? []).filter(isOther), snapshot]);
}

export function isOnlyInJournal(recordingId: string, owner: Owner): boolean {
  return inJournals.get(owner)?.some((one) => one.recordingId === recordingId) ?? false;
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

/** One damaged meeting must not keep all later ones from being saved. */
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
