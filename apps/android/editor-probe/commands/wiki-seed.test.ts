/*
 * Checks that brackets and blanks collapse, and that 60 characters pass but 61 don't.
 */
import { expect, test } from 'vitest';
import { wikiSeedFromSelection } from './wiki-seed';

test.each([
  [' the [garden]\n plan ', 'the garden plan'],
  ['x'.repeat(60), 'x'.repeat(60)],
  ['x'.repeat(61), ''],
])('%j looks for %j', (selected, seed) => {
  expect(wikiSeedFromSelection(selected)).toBe(seed);
});
