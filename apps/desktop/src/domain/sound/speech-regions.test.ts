import { expect, test } from 'vitest';
import { keptSpeechSeconds, mergeSpeechRegions, speechRegions } from './speech-regions';

const frames = (...runs: readonly [count: number, probability: number][]) =>
  runs.flatMap(([count, probability]) => Array<number>(count).fill(probability));

test.each([
  ['ends with the last sure frame', frames([10, 0.6], [40, 0.2]), [[0, 0.52]]],
  ['a word of 7 frames is too short', frames([7, 0.9], [20, 0]), []],
  ['one of 8 is none', frames([8, 0.9], [20, 0]), [[0, 0.456]]],
  ['a voice may fade for long', frames([10, 0.9], [60, 0.4], [10, 0.9], [20, 0]), [[0, 2.76]]],
  ['it may go on until the end', frames([10, 0], [10, 0.9]), [[0.12, 0.64]]],
])('%s', (_, probabilities, expected) => {
  const found = speechRegions(probabilities).map(({ start, end }) => [start, end]);
  expect(found.map((region) => region.map((second) => Number(second.toFixed(3))))).toEqual(expected);
});

test('short pauses stay, and long ones become short', () => {
  const regions = [
    { start: 0, end: 1 },
    { start: 2.5, end: 3 },
    { start: 4.51, end: 5 },
  ];
  const kept = mergeSpeechRegions(regions);
  expect(kept.keep).toEqual([{ start: 0, end: 3 }, regions[2]]);
  expect(keptSpeechSeconds(kept)).toBeCloseTo(3 + 0.4 + 0.49);
});
