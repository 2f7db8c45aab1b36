/*
 * Checks the direction, size and limits of the scroll step.
 */
import { expect, test } from 'vitest';
import { edgeAutoScrollStep } from './edge-scroll';

// With a zone of 96, a pointer 50 in gives 22 × 46 / 96, rounded to 11. A list 100 high has zones
// of 50.
test.each([
  ['half way into the first zone', [150, 100, 500], -11],
  ['beyond the start', [90, 100, 500], -22],
  ['between the zones', [300, 100, 500], 0],
  ['at the end', [499, 100, 500], 22],
  ['in a list without height', [100, 100, 100], 0],
  ['in the middle of a low list', [150, 100, 200], 0],
  ['one pixel from there', [151, 100, 200], 1],
] as const)('a drag %s scrolls the list', (_, [pointer, start, end], step) => {
  expect(edgeAutoScrollStep(pointer, start, end)).toBe(step);
});
