/*
 * These tests pin the segments and word counts of `wordDiff`, its cap, and how `longTextDiff` goes
 * by lines before words.
 */
import { expect, test } from 'vitest';
import { longTextDiff, wordDiff } from './word-diff';

// The numbers are added, then removed words. Blanks are tokens too but don't count, so the last
// row changes text and still has 0 and 0.
test.each([
  ['a b', 'a b', 'a b', 0, 0],
  ['', '', '', 0, 0],
  ['a b', 'a c', 'a -b-+c+', 1, 1],
  ['one two three', 'one three four', 'one -two -three+ four+', 1, 1],
  ['a b c d', 'x b y d', '-a-+x+ b -c-+y+ d', 2, 2],
  ['a\n\nb', 'a b', 'a-\n\n-+ +b', 0, 0],
])('%j becomes %j', (before, after, shown, added, removed) => {
  const diff = wordDiff(before, after);
  const marks = { same: '', del: '-', add: '+' };
  expect(diff.segments.map(({ type, text }) => marks[type] + text + marks[type]).join('')).toBe(shown);
  expect(diff).toMatchObject({ added, removed });
});

test('a change of too many words is shown as one', () => {
  // Between the shared ends stand 5 and 7 tokens, blanks included. Both exceed the cap of 4, so
  // even the common `b` is replaced.
  const diff = wordDiff('same a b c end', 'same x b y z end', 4);
  expect(diff).toEqual({
    segments: [
      { type: 'same', text: 'same ' },
      { type: 'del', text: 'a b c' },
      { type: 'add', text: 'x b y z' },
      { type: 'same', text: ' end' },
    ],
    added: 4,
    removed: 3,
  });
});

test('in a long text, changes far apart stay apart', () => {
  // At ten tokens a line this is far beyond the default cap of 4,000 for words, but not for lines.
  const middle = Array.from({ length: 3_000 }, (_, line) => `Line ${line} with some words.\n\n`).join('');
  expect(longTextDiff(`One two.\n\n${middle}The end`, `One three.\n\n${middle}The very end`)).toEqual([
    { type: 'same', text: 'One ' },
    { type: 'del', text: 'two.' },
    { type: 'add', text: 'three.' },
    { type: 'same', text: `\n\n${middle}The ` },
    { type: 'add', text: 'very ' },
    { type: 'same', text: 'end' },
  ]);
});
