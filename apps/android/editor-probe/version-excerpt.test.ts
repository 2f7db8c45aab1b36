/*
 * Checks which parts of a word diff reach the excerpt: the words around a change, the shortening
 * of long changes, and the limits on hunks and segments. Each text pair goes through the real diff
 * first, and the result is flattened to one string with signs around what changed.
 */
import { expect, test } from 'vitest';
import { wordDiff } from '@/domain/text-compare/word-diff';
import { compareExcerpt } from './version-excerpt';

const words = (count: number, name = 'w') => Array.from({ length: count }, (_, index) => `${name}${index}`).join(' ');

/** The excerpt of two versions, with what went and came between signs. */
function shown(before: string, after: string): string {
  const signs = { same: '', del: '-', add: '+' };
  const segments = compareExcerpt(wordDiff(before, after, Infinity).segments);
  return segments.map(({ type, text }) => signs[type] + text + signs[type]).join('');
}

test('a change is shown between the words next to it, and equal texts show nothing', () => {
  expect(shown('a b c', 'a b c')).toBe('');
  // Of nine equal words on each side, the six nearest to the change are kept, along with the
  // spaces at the cut.
  expect(shown(`${words(9)} old ${words(9)}`, `${words(9)} new ${words(9)}`)).toBe(
    ' w3 w4 w5 w6 w7 w8 -old-+new+ w0 w1 w2 w3 w4 w5 ',
  );
  // Two equal words are too few to end a hunk, so they appear once, between both changes.
  expect(shown('one a b two', 'uno a b dos')).toBe('-one-+uno+ a b -two-+dos+');
});

test('a long change shows how it begins and ends', () => {
  const [first, last] = [words(15, 'x'), 'x90 x91 x92 x93 x94 x95 x96 x97 x98 x99'];
  expect(shown('a', `a ${words(100, 'x')}`)).toBe(`a+ ${first}  ... (100 words) ...  ${last}+`);
});

test('of many changes the first five are shown, however long the note is', () => {
  // Thirty equal words separate the changes, so each is a hunk of its own; five hunks have four
  // separators.
  const version = (name: string) => Array.from({ length: 6 }, (_, index) => `${name}${index} ${words(30)}`).join(' ');
  const excerpt = shown(version('old'), version('new'));
  expect(excerpt.match(/old\d/g)).toEqual(['old0', 'old1', 'old2', 'old3', 'old4']);
  expect(excerpt.match(/\n\.\.\. /g)).toHaveLength(4);

  // One equal word between changes never ends the hunk, so here the limit on segments keeps the
  // excerpt short.
  const everySecond = (name: string) => Array.from({ length: 900 }, (_, index) => `the ${name}${index}`).join(' ');
  expect(shown(everySecond('old'), everySecond('new')).length).toBeLessThan(1_000);
});
