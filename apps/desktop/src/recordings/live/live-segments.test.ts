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

test('a text is cleaned of what a service doubles, and nothing that was said is lost', () => {
  const texts: readonly (readonly [string, string | null])[] = [
    ['hola  hola', 'hola hola'],
    ['we need to we need to we need to talk now', 'we need to we need to talk now'],
    ['Así es, señor. asi es senor Bien', 'Así es, señor. Bien'],
    [' . ', null],
    ['a', null],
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

test('what was said a moment ago is left out, also when its speakers come later', () => {
  say('see you tomorrow');
  say('See you tomorrow!');
  say('tomorrow then at nine');
  say('then at nine o’clock sharp');
  expect(list.texts()).toEqual(['see you tomorrow', 'tomorrow then at nine', 'o’clock sharp']);
  vi.setSystemTime(Date.now() + 25_000);
  say('see you tomorrow');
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
