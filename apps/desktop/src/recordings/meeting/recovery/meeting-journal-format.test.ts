/*
 * Checks that what `followSnapshots` writes is read back by `parseMeetingJournal` as the same
 * meeting. Random meetings go the whole way through lines, pieces and parsing, with torn lines
 * thrown in. Two more tests pin down the older form of a journal and how little a single change
 * writes.
 */
import { expect, test } from 'vitest';
import { randomFrom } from '@dev/testing/random';
import { followSnapshots, journalPieces, parseMeetingJournal } from './meeting-journal-format';
import type { MeetingSnapshot } from './snapshot';

const EMPTY: MeetingSnapshot = {
  recordingId: 'rec-1',
  targetDocumentId: 'note',
  title: 'Plan',
  startedAt: 0,
  renames: {},
  source: 'mic',
  segments: [],
  interims: [],
  recoverySessions: [],
};

/** As a meeting goes: text comes, changes, is replaced and put into its order. */
function nextOf(snapshot: MeetingSnapshot, random: (end: number) => number, step: number): MeetingSnapshot {
  const { segments } = snapshot;
  // May point behind the last segment. Removing there does nothing, and a change of speaker then
  // gives back the same snapshot.
  const at = random(segments.length + 1);
  const segment = { id: `s${step}`, text: `words ${step}` };
  const before = segments[at];
  switch (random(6)) {
    case 0:
      return { ...snapshot, interims: [{ text: `half ${step}`, createdAt: '' }] };
    case 1:
      return { ...snapshot, segments: segments.toSpliced(at, 0, segment) };
    case 2:
      return { ...snapshot, segments: segments.toSpliced(at, 1) };
    case 3:
      return before ? { ...snapshot, segments: segments.with(at, { ...before, speaker: `mic${step}` }) } : snapshot;
    default:
      return { ...snapshot, segments: [...segments, segment] };
  }
}

test('a journal gives the meeting as it was last, whatever was cut off in it', () => {
  for (let seed = 1; seed <= 20; seed += 1) {
    const random = randomFrom(seed);
    const linesFor = followSnapshots();
    let snapshot = EMPTY;
    let journal = '';
    for (let step = 0; step < 60; step += 1) {
      snapshot = nextOf(snapshot, random, step);
      for (const piece of journalPieces(linesFor(snapshot, step))) journal += piece;
      // The same snapshot again has the same segment objects, the same order and the same rest, so
      // nothing is left to write.
      expect(linesFor(snapshot, step)).toEqual([]);
      // Somebody died while writing, and the next one begins on a line of its own.
      if (random(9) === 0) journal += '{"t":"seg","v":{"id":"s1","text":"wo\n';
    }
    // `savedAt` is compared apart, as a step that changes nothing writes no time. The last time in
    // the journal can thus lie a little before step 59.
    const { savedAt, ...found } = parseMeetingJournal(journal) ?? {};
    expect(found, `seed ${seed}`).toEqual({ ...snapshot, version: 1 });
    expect(savedAt).toBeGreaterThan(50);
  }
});

test('a journal of an older version gives what was being said, too', () => {
  const interimProvenance = { channel: 1, startMs: 500, createdAt: '2027-01-02T09:00:00.000Z' };
  const v = { targetDocumentId: 'note', interimText: 'And then ', interimProvenance };
  const found = parseMeetingJournal(JSON.stringify({ t: 'meta', v, at: 5 }));
  expect(found?.interims).toEqual([{ text: 'And then', ...interimProvenance }]);
});

test('a change among thousands of segments costs two lines', () => {
  const segments = Array.from({ length: 5000 }, (_, index) => ({ id: `s${index}`, text: 'We go on.' }));
  const linesFor = followSnapshots();
  // The first call writes the whole meeting; its lines don't matter here.
  linesFor({ ...EMPTY, segments }, 1);
  // `with` keeps the other 4999 objects, and a segment is written again when it is another object.
  const changed = segments.with(2000, { id: 's2000', text: 'We stop.' });
  expect(linesFor({ ...EMPTY, segments: changed }, 2).map((line) => JSON.parse(line))).toEqual([
    { t: 'at', at: 2 },
    { t: 'seg', v: { id: 's2000', text: 'We stop.' } },
  ]);
});
