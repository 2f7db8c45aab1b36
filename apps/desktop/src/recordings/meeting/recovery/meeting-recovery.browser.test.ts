/*
 * Tests how meetings outlive a page that dies: the list kept in `localStorage`, the journals on
 * the host's disk, and the way from a journal back into the list. The host is a fake whose answers
 * each test sets and whose calls it can read. Storage and host are new for each test, but what the
 * journal module remembers in its variables, such as closed ids, lives on from one test to the
 * next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { listOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { adoptMeetingJournals, deadCaptureFields } from './meeting-journal-adoption';
import { appendMeetingJournal, meetingJournalHealthy, meetingJournalSettled } from './meeting-journal';
import { parseMeetingJournal } from './meeting-journal-format';
import {
  cancelledMeetingForRecording,
  clearMeetingRecoveryIfIdentity,
  keepCancelledMeetingRecovery,
  listCancelledMeetingRecoveries,
  loadMeetingRecovery,
  markMeetingRecoveryCancelled,
  pruneCancelledMeetingRecoveries,
  saveMeetingRecovery,
} from './meeting-recovery';
import { readMeetingRecoveries } from './recovery-list';
import type { MeetingSnapshot } from './snapshot';

const KEY = 'qv-meeting-recovery';
const MONTH = 30 * 24 * 3_600_000;

let host: ReturnType<typeof recordingHost>;
beforeEach(() => {
  localStorage.clear();
  host = recordingHost();
  // Tests start with a host that has no journal; `keepJournals` gives it back to those that need
  // one.
  host.missing.add('meetingJournal');
  Object.assign(window, { quenvarlis: host.bridge });
});

/**
 * Four hours make 3600 segments of 90 characters, so three such meetings hold close to a million
 * characters of talk.
 */
const talk = (hours: number) =>
  Array.from({ length: hours * 900 }, (_, index) => ({ id: `s${index}`, text: 'and so we went on '.repeat(5) }));

const meetingOf = (recordingId: string, more: Partial<MeetingSnapshot> = {}): MeetingSnapshot => ({
  recordingId,
  targetDocumentId: 'note',
  title: 'Plan',
  startedAt: 1,
  renames: {},
  source: 'mic',
  segments: [{ id: 'a', text: 'Hello' }],
  interims: [],
  recoverySessions: [],
  ...more,
});
const ids = () => readMeetingRecoveries().map(({ recordingId }) => recordingId);

test('a damaged meeting is kept aside, and the others go on', () => {
  expect(saveMeetingRecovery(meetingOf('a'))).toBe(true);
  const stored = JSON.parse(localStorage.getItem(KEY) ?? '');
  // Adds an entry that can't be read behind a good one.
  const damaged = JSON.stringify({ ...stored, snapshots: [...stored.snapshots, { version: 2 }] });
  localStorage.setItem(KEY, damaged);
  expect([saveMeetingRecovery(meetingOf('b')), ids()]).toEqual([true, ['a', 'b']]);
  const aside = Object.keys(localStorage).filter((key) => key.includes(':corrupt:'));
  // The whole former text is kept aside, with the good meeting in it, and not just the damaged
  // entry.
  expect(aside.map((key) => localStorage.getItem(key))).toEqual([damaged]);

  // As an older version had it, and without anything to keep.
  localStorage.setItem(KEY, JSON.stringify({ ...meetingOf('old'), version: 1 }));
  // No segments, no interims and no take: there is nothing to save, and the older entry stays as
  // it was.
  expect(saveMeetingRecovery(meetingOf('empty', { segments: [] }))).toBe(false);
  // The order within the list counts: the ids are read before the meeting is cleared. With the
  // last meeting the key goes, too.
  expect([ids(), clearMeetingRecoveryIfIdentity('old'), localStorage.getItem(KEY)]).toEqual([['old'], true, null]);
});

test('a meeting without a line is kept for its sound from the start', () => {
  const liveTake = { sessionId: 'take', startedAt: 10_000 };
  expect([saveMeetingRecovery(meetingOf('a', { segments: [], liveTake })), ids()]).toEqual([true, ['a']]);
});

test('a text that is in its note stays so until more is said', () => {
  saveMeetingRecovery(meetingOf('a', { bodyPersisted: true }));
  // Saved without the flag but with the same text, so the flag from before holds.
  saveMeetingRecovery(meetingOf('a'));
  expect(loadMeetingRecovery(undefined, 'a')?.bodyPersisted).toBe(true);
  saveMeetingRecovery(meetingOf('a', { segments: [{ id: 'b', text: 'Bye' }] }));
  expect(loadMeetingRecovery(undefined, 'a')?.bodyPersisted).toBeUndefined();
});

test('what the person cancelled goes after thirty days, with its sound, unless they keep it', () => {
  markMeetingRecoveryCancelled(meetingOf('a', { recoverySessions: ['rec_1'] }));
  markMeetingRecoveryCancelled(meetingOf('b'));
  keepCancelledMeetingRecovery('b');
  const cancelled = listCancelledMeetingRecoveries();
  // The recording is found by the session id within its file name.
  expect(cancelledMeetingForRecording('/sound/x-rec_1.webm', cancelled)?.recordingId).toBe('a');
  const { setRecoveryRetention } = useSettingsStore.getState();
  setRecoveryRetention('forever');
  expect(pruneCancelledMeetingRecoveries(undefined, Date.now() + MONTH)).toBe(0);
  setRecoveryRetention('1d');
  // Even with a retention of one day a cancelled meeting keeps its thirty days. The second taken
  // off leaves room for the time the test itself needs.
  expect(pruneCancelledMeetingRecoveries(undefined, Date.now() + MONTH - 1000)).toBe(0);
  expect(pruneCancelledMeetingRecoveries(undefined, Date.now() + MONTH)).toBe(1);
  expect(ids()).toEqual(['b']);
  // The sound of `a` goes along with its entry; `b` has no sessions and is kept anyway.
  const removed = host.calls.filter(({ member }) => member === 'consolidateRecoveryRecording');
  expect(removed.map(({ input }) => input[0])).toMatchObject([{ sessionId: 'rec_1', unlinked: true }]);
});

/** On a disk that refuses what `isRefused` says. */
function keepJournals(isRefused = () => false) {
  const journals = new Map<string, string>();
  host.missing.delete('meetingJournal');
  host.answers.set('meetingJournal.append', (_: unknown, id: string, text: string) => {
    // Asked at each append, so a test can fill the disk midway. It throws before anything is
    // stored, and a refused piece leaves the journal as it was.
    if (isRefused()) throw new Error('ENOSPC');
    journals.set(id, (journals.get(id) ?? '') + text);
  });
  host.answers.set('meetingJournal.read', () => Array.from(journals, ([id, text]) => ({ id, text })));
  host.answers.set('meetingJournal.remove', (_: unknown, id: string) => void journals.delete(id));
  return journals;
}

test('three cancelled meetings of four hours leave room for one that breaks off', async () => {
  const journals = keepJournals();
  const segments = talk(4);
  for (const id of ['a', 'b', 'c']) markMeetingRecoveryCancelled(meetingOf(id, { segments }), null);
  // `d` is put into its journal alone and comes into the list through `adoptMeetingJournals`.
  appendMeetingJournal(meetingOf('d', { segments }), null);
  await meetingJournalSettled();
  await adoptMeetingJournals(null, () => false);
  const found = readMeetingRecoveries(null);
  expect(found.map(({ recordingId, cancelledAt }) => [recordingId, cancelledAt !== undefined])).toEqual([
    ['a', true],
    ['b', true],
    ['c', true],
    ['d', false],
  ]);
  expect(found.every((one) => one.segments.length === segments.length)).toBe(true);
  clearMeetingRecoveryIfIdentity('d', null);
  // The journal is removed behind the back of the call that clears the meeting, so the test has to
  // wait for it.
  await vi.waitFor(() => expect([...journals.keys()]).toEqual(['a', 'b', 'c']));
});

test('after a disk that refused, the journal has all of the meeting again, and the person heard of it once', async () => {
  let isFull = false;
  const journals = keepJournals(() => isFull);
  const write = async (...texts: readonly string[]) => {
    // New objects at each call, so each segment counts as changed and is written again.
    const segments = texts.map((text) => ({ id: text, text }));
    appendMeetingJournal(meetingOf('full', { segments }), null);
    await meetingJournalSettled();
    return meetingJournalHealthy('full');
  };
  expect(await write('one')).toBe(true);
  isFull = true;
  // The first failure drops the current journal, so the second call starts another one, which
  // fails as well but is merely logged.
  expect([await write('one', 'two'), await write('one', 'two', 'three')]).toEqual([false, false]);
  isFull = false;
  // Once the disk takes writes again, a new journal begins with all of the meeting, so "two" isn't
  // lost though both writes that had it failed.
  expect(await write('one', 'two', 'three')).toBe(true);
  const found = parseMeetingJournal(journals.get('full') ?? '');
  expect(listOf(found?.segments)).toMatchObject([{ text: 'one' }, { text: 'two' }, { text: 'three' }]);
  const told = useNotificationsStore.getState().items.filter(({ context }) => context === 'meeting.journal');
  // One notification for two failures, and the write that succeeded marked it as read.
  expect(told.map(({ read }) => read)).toEqual([true]);
});

const liveTake = { sessionId: 'take', startedAt: 10_000 };
const said = (endMs: number | null, createdMs: number) => ({
  id: 'a',
  text: 'Hello',
  end_ms: endMs,
  created_at: new Date(createdMs).toISOString(),
});

// The take starts at 10,000 and the file was last written at 30,000, so it is 20,000 long. Text up
// to 8000 in a meeting whose file begins at 3000 reaches 5000 in the file. Without times the
// arrival of the text counts: 16,000 - 10,000 = 6000. In the last case 18,500 to 20,000 leaves
// 1500, less than the shortest tail of 2000, so there is no gap.
test.each([
  ['nothing of a recording without a file', { segments: [said(5000, 15_000)] }, {}],
  // The file begins when three seconds of the meeting are over.
  [
    'the words behind the last text',
    { liveTake: { ...liveTake, timelineStartMs: 3000 }, segments: [said(8000, 16_000)] },
    {
      stoppedAt: 30_000,
      missingGaps: [{ sessionId: 'take', fileStartMs: 5000, fileEndMs: 20_000, timelineStartMs: 8000 }],
    },
  ],
  [
    'what came after the last text, where that has no times',
    { liveTake, segments: [said(null, 16_000)] },
    { stoppedAt: 30_000, missingGaps: [{ sessionId: 'take', fileStartMs: 6000, fileEndMs: 20_000 }] },
  ],
  [
    'no moment without a sentence',
    {
      liveTake: { ...liveTake, timelineStartMs: 0 },
      segments: [],
      interims: [{ text: 'And', channel: 0, startMs: 1, endMs: 18_500, createdAt: '' }],
    },
    { stoppedAt: 30_000 },
  ],
])('a recording that broke off lacks the text of its end: %s', async (_, meeting, expected) => {
  host.answers.set('listRecoveryRecordings', [{ kind: 'live', name: 'live-take.webm', mtimeMs: 30_000 }]);
  // Saved before the file was last written, so the file's time decides when the recording stopped.
  const snapshot = { ...meetingOf('a', meeting), version: 1, savedAt: 17_000 } as const;
  const found = await deadCaptureFields(snapshot);
  expect(found).toMatchObject(expected);
  // `toMatchObject` lets further fields pass, so the absence of gaps needs a check of its own.
  expect(found.missingGaps?.length).toBe('missingGaps' in expected ? 1 : undefined);
});
