/**
 * Writes the journal of a meeting to the host's disk while it is recorded, so that a page that dies loses no more than a moment. One
 * call at a time reaches the host, in the order in which they were asked for.
 */
import { fieldsOf, listOf, textOrNull } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import {
  CLOSED_LINE,
  followSnapshots,
  isJournalId,
  journalPieces,
  metaLine,
  parseMeetingJournal,
} from './meeting-journal-format';
import type { MeetingRecoverySnapshot, MeetingSnapshot } from './snapshot';

type Owner = string | null;

interface Journal {
  readonly owner: Owner;
  readonly id: string;
  readonly linesFor: ReturnType<typeof followSnapshots>;
  /** A write has failed, and what follows would stand behind a hole. */
  isBroken: boolean;
}

const CONTEXT = 'meeting.journal';

/** Null after a failure, too: the next write begins anew, with all of the meeting. */
let current: Journal | null = null;
let writes: Promise<void> = Promise.resolve();
let isFailing = false;
/** Nothing is written for these any more. */
const closed = new Set<string>();
const writtenHere = new Set<string>();

const host = () => getDesktopBridge()?.meetingJournal;

export function hasMeetingJournal(): boolean {
  const { append, read, remove } = host() ?? {};
  return append !== undefined && read !== undefined && remove !== undefined;
}

function inTurn(step: () => Promise<void>): Promise<void> {
  const done = writes.then(step);
  writes = done.catch(() => undefined);
  return done;
}

async function append(owner: Owner, id: string, lines: readonly string[]): Promise<void> {
  for (const piece of journalPieces(lines)) await host()?.append?.(owner, id, piece);
}

/** What a host that died in the middle of a line left behind spoils no other line. */
const NEW_LINE = '';

/** Writes what has changed. False when that can't be done, or the last write has failed. */
export function appendMeetingJournal(snapshot: MeetingSnapshot, owner: Owner): boolean {
  const { recordingId: id } = snapshot;
  if (!hasMeetingJournal() || !isJournalId(id)) return false;
  if (closed.has(id)) return true;
  writtenHere.add(id);
  const isNew = current?.id !== id || current.owner !== owner;
  const journal = current && !isNew ? current : { owner, id, linesFor: followSnapshots(), isBroken: false };
  current = journal;
  const lines = journal.linesFor(snapshot, Date.now());
  if (lines.length === 0) return true;
  const hadFailed = isFailing;
  void inTurn(async () => {
    if (closed.has(id) || journal.isBroken) return;
    try {
      await append(owner, id, isNew ? [NEW_LINE, ...lines] : lines);
      if (isFailing) useNotificationsStore.getState().markContextRead(CONTEXT);
      isFailing = false;
    } catch (failure) {
      journal.isBroken = true;
      if (current === journal) current = null;
      if (isFailing) logErrorOnly(CONTEXT, failure);
      else reportError(CONTEXT, failure, { message: translateNow('liveJournal.writeFailed') });
      isFailing = true;
    }
  });
  return !hadFailed;
}

/** Whether all that was written of the meeting is on the disk, once `meetingJournalSettled` has ended. */
export function meetingJournalHealthy(id: string): boolean {
  return hasMeetingJournal() && !isFailing && current?.id === id && !closed.has(id);
}

export function isMeetingJournalClosed(id: string): boolean {
  return closed.has(id);
}

export function meetingJournalSettled(): Promise<void> {
  return writes;
}

/** Whether this page wrote the meeting's journal, so that its recording hasn't broken off. */
export function journaledByThisPage(id: string): boolean {
  return writtenHere.has(id);
}

/** Notes what became of a meeting that is over. It stays as old as it was. */
export function amendMeetingJournal(snapshot: MeetingRecoverySnapshot, owner: Owner): void {
  const { recordingId: id, savedAt } = snapshot;
  if (!isJournalId(id) || closed.has(id)) return;
  inTurn(() => append(owner, id, [NEW_LINE, metaLine(snapshot, savedAt)])).catch((failure: unknown) =>
    logErrorOnly('meeting.journalAmend', failure),
  );
}

/** For a meeting whose text is safe elsewhere. */
export function closeMeetingJournal(id: string, owner: Owner): Promise<void> {
  if (!hasMeetingJournal() || !isJournalId(id) || closed.has(id)) return writes;
  closed.add(id);
  if (current?.id === id) current = null;
  return inTurn(async () => {
    await append(owner, id, [NEW_LINE, CLOSED_LINE]).catch((failure: unknown) =>
      logErrorOnly('meeting.journalClose', failure),
    );
    try {
      await host()?.remove?.(owner, id);
    } catch (failure) {
      logErrorOnly('meeting.journalRemove', failure);
    }
  });
}

interface ReadJournal {
  readonly id: string;
  readonly snapshot: MeetingRecoverySnapshot;
}

/** Those that say nothing are removed. Journals for which `isInUse` holds are left alone: somebody may be writing into them. */
export async function readMeetingJournals(
  owner: Owner,
  isInUse: (id: string) => boolean = () => false,
): Promise<readonly ReadJournal[]> {
  // What this page has just noted belongs to it.
  await writes;
  const journals = listOf(await host()?.read?.(owner)).map(fieldsOf);
  return journals.flatMap((journal) => {
    const [id, text] = [textOrNull(journal['id']), textOrNull(journal['text'])];
    if (id === null || text === null || closed.has(id) || isInUse(id)) return [];
    const snapshot = parseMeetingJournal(text);
    if (snapshot) return { id, snapshot };
    void closeMeetingJournal(id, owner);
    return [];
  });
}
