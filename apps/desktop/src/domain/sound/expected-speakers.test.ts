/*
 * Asks both functions about the same options, so each row shows the number to use beside whether
 * the input counts as wrong.
 */
import { expect, test } from 'vitest';
import { expectedSpeakersInvalid, expectedSpeakersOption } from './expected-speakers';

test('a number of speakers counts from 1 to 20, and only where they are told apart', () => {
  const judge = (diarization: boolean, expectedSpeakers: number | null) => {
    const options = { diarization, expectedSpeakers };
    return [expectedSpeakersOption(options), expectedSpeakersInvalid(options)];
  };
  // The four equal rows are 0, 21, 2.5 and NaN; null means nothing was typed, which is no mistake.
  expect([1, 20, 0, 21, 2.5, NaN, null].map((count) => judge(true, count))).toEqual([
    [1, false],
    [20, false],
    ...Array.from({ length: 4 }, () => [undefined, true]),
    [undefined, false],
  ]);
  expect([3, 25].map((count) => judge(false, count))).toEqual([
    [undefined, false],
    [undefined, false],
  ]);
});
