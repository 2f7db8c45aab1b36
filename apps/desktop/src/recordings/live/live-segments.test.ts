import { beforeEach, expect, test, vi } from 'vitest';
import { type LiveList, liveList } from '@dev/testing/recording/live-list';
import {
  applySpeakerRevision,
  bindLiveSegmentSink,
  ingestFinalText,
  ingestRealtimeFinal,
  nextLiveRunId,
  type SpokenPiece,
} from './live-segments';
import { cleanSegmentText, sameTextLoose, withoutOverlap } from './live-text';
import {
  beginConnectionEpoch,
  mapSegmentId,
  mapStreamTime,
  raiseTimeOffset,
  resetConnectionEpochs,
} from './stream/connection-epochs';

test('a text is cleaned of what a service doubles, and nothing that was said is lost', () => {
  const texts: readonly (readonly [string, string | null])[] = [
    ['hola  hola', 'hola hola'],
    ['we need to we need to we need to talk now', 'we need to we need to talk now'],
    ['Así es, señor. asi es senor Bien', 'Así es, señor. Bien'],
    [' . ', null],
    ['a', null],
    ['5', '5'],
    ['The code is 4 2 7 4 2 7.', 'The code is 4 2 7 4 2 7.'],
    ['네', '네'],
    ['好', '好'],
    ['', null],
  ];
  for (const [text, clean] of texts) expect([text, cleanSegmentText(text)]).toEqual([text, clean]);

  const overlaps: readonly (readonly [before: string, text: string, rest: string])[] = [
    ['I think so the plan is', 'so the plan is ready', 'ready'],
    ['the plan', 'the plan is ready', 'the plan is ready'],
    ["it's fine", "it's fine to go home", 'to go home'],
    ['well-known and old', 'known and old-fashioned', 'old-fashioned'],
    ['so the plan is', 'So the plan is.', ''],
  ];
  for (const [before, text, rest] of overlaps) expect([text, withoutOverlap(text, before)]).toEqual([text, rest]);
  expect([sameTextLoose('¡Sí, claro!', 'sí claro'), sameTextLoose('sí', 'si')]).toEqual([true, false]);
});

let list: LiveList;
let run: number;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  list = liveList();
  bindLiveSegmentSink(list);
  run = nextLiveRunId();
  resetConnectionEpochs();
});

let turns = 0;
const say = (text: string, piece: Partial<SpokenPiece> = {}) => {
  turns += 1;
  const whole = { text, turnOrder: turns, segmentId: `s${turns}`, ...piece };
  ingestFinalText(run, whole);
  // The speakers follow with the whole turn.
  const revision = { turnOrder: whole.turnOrder, channel: whole.channel, segments: [{ ...whole, speaker: 1 }] };
  return applySpeakerRevision(run, revision);
};

test('one sentence that both channels hear leaves one segment, whichever comes first', () => {
  const said = 'we should talk about it';
  say(said, { channel: 0, startMs: 1000, endMs: 3000 });
  say(said, { channel: 1, startMs: 1400, endMs: 3400 });
  say(said.replace('talk', 'speak'), { channel: 0, startMs: 1200, endMs: 3200 });
  say('another thing entirely came up', { channel: 0, startMs: 1200, endMs: 3200 });
  expect(list.getSegments()).toMatchObject([
    { text: said, speaker: 'sys1' },
    { text: 'another thing entirely came up', speaker: 'mic1' },
  ]);
});

test('each answer stands, though people answer alike, and goes on with words of the last one', () => {
  beginConnectionEpoch();
  const answers = ['Yes.', 'Yes.', 'No.', 'No.', 'so the plan is', 'so the plan is ready', 'so the plan is ready'];
  for (const [at, text] of answers.entries()) {
    say(text, { segmentId: mapSegmentId(`s${at}`), startMs: at * 1000, endMs: at * 1000 + 900 });
  }
  expect(list.texts()).toEqual(answers);
  // The stream without times.
  for (const text of ['Yes.', 'Yes.', 'No.']) {
    vi.setSystemTime(Date.now() + 1500);
    ingestRealtimeFinal(run, { text });
  }
  expect(list.texts()).toEqual([...answers, 'Yes.', 'Yes.', 'No.']);
});

test('what a new line hears again is left out, also when its speakers come later', () => {
  beginConnectionEpoch();
  raiseTimeOffset(0);
  const sayAt = (text: string, start: number, end: number) => {
    const times = { startMs: mapStreamTime(start), endMs: mapStreamTime(end, true) };
    say(text, { segmentId: mapSegmentId(`s${start}`), ...times });
  };
  sayAt('see you tomorrow', 0, 2000);
  sayAt('tomorrow then at nine', 2000, 4000);
  beginConnectionEpoch();
  raiseTimeOffset(0);
  sayAt('See you tomorrow!', 0, 2000);
  sayAt('then at nine o’clock sharp', 2500, 5000);
  expect(list.texts()).toEqual(['see you tomorrow', 'tomorrow then at nine', 'o’clock sharp']);
  sayAt('see you tomorrow', 5000, 7000);
  expect(list.texts()).toHaveLength(4);
  // An earlier run says nothing any more.
  nextLiveRunId();
  say('too late');
  ingestRealtimeFinal(run, { text: 'too late' });
  expect(list.texts()).toHaveLength(4);
});

test('a revision keeps what it confirms, and takes back the translation of what it changes', () => {
  const [one, two] = ['I saw it there', 'he said hello'];
  for (const [index, text] of [one, two].entries()) {
    ingestFinalText(run, { text, translatedText: `[es] ${text}`, turnOrder: 1, segmentId: String(index) });
  }
  const revised = applySpeakerRevision(run, {
    turnOrder: 1,
    segments: [
      { text: one, speaker: 0, segmentId: '0' },
      { text: 'she said hello', speaker: 1, segmentId: '1' },
      { text: 'and left', speaker: 1, segmentId: '2' },
    ],
  });
  expect(list.getSegments()).toEqual(revised);
  expect(revised).toMatchObject([
    { speaker: 'Hablante 1', translated_text: '[es] I saw it there', source_revision: 1 },
    { text: 'she said hello', speaker: 'Hablante 2', source_revision: 2, translation_status: 'superseded' },
    { text: 'and left', source_revision: 1 },
  ]);
  expect(revised[1]).not.toHaveProperty('translated_text');
});
