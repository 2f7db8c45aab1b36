/*
 * Checks how segments become speaker turns, both for live recordings with times in milliseconds
 * and for files with times in seconds. Small helpers make live segments and reduce the built turns
 * to their texts, so most cases read as lists of strings. The cases stand right at the limits for
 * pauses, length and breaks, then cover what a joined turn takes from its segments. The last test
 * goes through the file path, which shares the ordering of speakers but does no sorting by time.
 */
import { expect, test } from 'vitest';
import { buildTranscriptTurns, diarizedTranscriptTurns, dropChannelSpeakers, type LiveSegment } from './turns';

/**
 * With a start of 0, a segment's `created_at` in epoch milliseconds is also its offset in the
 * recording.
 */
const options = { startedAt: 0, renames: new Map([['mic2', 'Ana']]), speaker: 'Speaker' };
/**
 * The count runs on through all tests, so a test that checks an id has to set its own, as the one
 * with 's' does.
 */
let ids = 0;
/**
 * Every segment lasts one second unless `more` says otherwise. Overriding `start_ms` alone leaves
 * `end_ms` reckoned from `start`.
 */
const say = (text: string, start: number, more: Partial<LiveSegment> = {}): LiveSegment => ({
  id: `s${(ids += 1)}`,
  text,
  start_ms: start,
  end_ms: start + 1000,
  ...more,
});
const textsOf = (segments: readonly LiveSegment[], breaksMs?: number[]) =>
  buildTranscriptTurns(segments, { ...options, breaksMs }).map(({ text }) => text);

test('one speaker goes on after any pause, nobody known after a short one', () => {
  const ana = { speaker: ' mic2 ' };
  // Sorting by start puts 'c' (1 ms) between Ana's two speeches, so another voice parts them, not
  // the ten minutes. The label's spaces are trimmed before it is compared.
  expect(textsOf([say('a', 0, ana), say('b', 600_000, ana), say('c', 1, { speaker: 'mic1' })])).toEqual([
    'a',
    'c',
    'b',
  ]);
  // 'a' ends at 1000, so 'b' at 3999 comes after 2999 ms and joins. That turn ends at 4999, and
  // 'c' at 7999 comes after exactly 3000 ms, which is no longer below the limit.
  expect(textsOf([say('a', 0), say('b', 3999), say('c', 7999)])).toEqual(['a b', 'c']);
  // The length is checked before a speech is added: 699 is below 700, so 'b' still joins and makes
  // it 701 with the space, which shuts out 'c'. Equal starts keep their given order because the
  // sort is stable.
  expect(textsOf([say('x'.repeat(699), 0), say('b', 0), say('c', 0)])).toEqual([`${'x'.repeat(699)} b`, 'c']);
});

test('a turn ends where something else stands, where the channel changes and where the language does', () => {
  const segments = [0, 1000, 2000].map((start) => say(String(start), start));
  // Breaks need no order. 1500 lies after the start at 1000 and not after 2000, so it parts those
  // two; 0 only falls on the first speech, which begins a turn anyway.
  expect(textsOf(segments, [1500, 0])).toEqual(['0 1000', '2000']);
  // A break at the very start of a speech counts for that speech and not again for the next, since
  // it must be later than the previous start.
  expect(textsOf(segments, [1000])).toEqual(['0', '1000 2000']);
  // All three have an empty speaker id and start together, so only their channels keep them apart.
  const pending = ['@@pending:mic', '@@pending:system', '@@pending'].map((speaker) => say(speaker, 0, { speaker }));
  expect(
    buildTranscriptTurns(pending, options).map(({ speakerId, name, audioSource }) => [speakerId, name, audioSource]),
  ).toEqual([
    ['', '', 'mic'],
    ['', '', 'system'],
    ['', '', undefined],
  ]);
  // The label goes, but the channel it named stays as a number. A label without a channel leaves
  // the channel undefined rather than taking it for the microphone's 0.
  expect(dropChannelSpeakers(pending).map(({ speaker, channel }) => [speaker, channel])).toEqual([
    [undefined, 0],
    [undefined, 1],
    [undefined, undefined],
  ]);
  // A missing target language counts as an empty one, which differs from 'es'.
  expect(textsOf([say('a', 0), say('b', 0, { target_language: 'es' })])).toEqual(['a', 'b']);
});

test('a turn says what all of its segments say', () => {
  const mic = { speaker: 'mic2', source_language: 'en' };
  // The blank `source_text` wins over `text` and is empty once trimmed, so 'dropped' vanishes.
  // 'late' has no start and gets 90,500 ms from `created_at`; the date of 'odd' can't be parsed,
  // which gives 0 and puts it first.
  const turns = buildTranscriptTurns(
    [
      say('dropped', 0, { ...mic, source_text: ' ' }),
      say('Hola', 62_000, {
        ...mic,
        source_text: ' Hello ',
        translated_text: 'Hola',
        turn_id: 't1',
        source_revision: 3,
      }),
      say('you', 64_000, { ...mic, id: 's', end_ms: null, translation_status: 'failed' }),
      say('late', 0, { speaker: 'x', start_ms: null, created_at: new Date(90_500).toISOString() }),
      say('odd', 0, { speaker: 'x', start_ms: null, created_at: 'never' }),
    ],
    options,
  );
  // 'x' speaks first by time and so is number 1 in both its turns, although mic2 comes first in
  // the input. Ana's turn shows only 'Hola', because 'you' has no translation and the joined
  // translations win over the source.
  expect(turns.map(({ text, time, ord, name }) => [text, time, ord, name])).toEqual([
    ['odd', '0:00', 1, 'Speaker 1'],
    ['Hola', '1:02', 2, 'Ana'],
    ['late', '1:30', 1, 'Speaker 1'],
  ]);
  // The id and start come from the first segment, the status and end from the last, and the
  // revision is the highest: 3 against the default 1. The last segment has no end, so the turn has
  // none, although the first one ended at 63 s.
  expect(turns[1]).toMatchObject({
    sourceText: 'Hello you',
    turnId: 't1',
    ledgerTurnIds: ['t1', 's'],
    sourceRevision: 3,
    translationStatus: 'failed',
    start: 62,
    end: undefined,
  });
});

test('a file has turns when its speakers were told apart', () => {
  const segments = [
    { text: 'a', start: 65.5, speaker: 'B' },
    { text: ' ', speaker: 'C' },
    { text: ' b ', speaker: 'B ' },
    { text: 'c' },
  ];
  // C said nothing but a space, so it gets no number and doesn't part the two speeches of B. The
  // segment without a speaker gets the label '0' and, without a start, the time 0; it still stays
  // last, as file segments keep their order.
  expect(diarizedTranscriptTurns(segments, true, options)).toEqual([
    { speakerId: 'B', ord: 1, name: 'Speaker 1', time: '1:05', text: 'a b', start: 65.5 },
    { speakerId: '0', ord: 2, name: 'Speaker 2', time: '0:00', text: 'c', start: 0 },
  ]);
  expect(diarizedTranscriptTurns(segments, false, options)).toEqual([]);
  // A label of spaces alone doesn't count as a speaker, so there are no turns even though speakers
  // were asked for.
  expect(diarizedTranscriptTurns([{ text: 'a', speaker: ' ' }], true, options)).toEqual([]);
});
