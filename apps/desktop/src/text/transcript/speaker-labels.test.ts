/*
 * Checks that numbers from 1 to 999 get the reader's word, and other labels stay as they are.
 */
import { expect, test } from 'vitest';
import { parseSpeakerOrdinalLabel } from './speaker-labels';

test.each([
  ['speaker 12', 'Hablante 12'],
  ['Hablante  3', 'Hablante 3'],
  ['Speaker 1000', 'Speaker 1000'],
  ['Speaker 01', 'Speaker 01'],
  ['Ana', 'Ana'],
])('%s is %s in Spanish', (label, shown) => {
  expect(parseSpeakerOrdinalLabel(label, 'Hablante')).toBe(shown);
});
