/*
 * Holds the hand-written scan against two other readings of the same text: a regular expression
 * that is short but slow, and the parser's own construct for formulas. Random texts are built from
 * the signs that matter, with a fixed seed so that a failure comes back on the next run. The last
 * test repeats openings that never close, where scan and link search must find nothing.
 */
import fc from 'fast-check';
import { fromMarkdown } from 'mdast-util-from-markdown';
import { expect, test } from 'vitest';
import { findWikiLinks } from '@/text/note-text/wiki-links';
import { findConventionMatches } from './convention-scan';
import { mathConstruct } from '@/text/note-syntax/math-construct';

/** What a convention is, in short. Run as it stands, it would search the rest of a line anew from every bracket. */
const PATTERN = new RegExp(
  [
    /(?<![$\\])\$\$(?=\s*(?:[^\s$]|\$(?!\$)))(?:\\[^]|[^$\\]|\$(?!\$))+?\$\$/u,
    /(?<![$\\])\$(?=[^\s$])(?:\\[^\r\n]|[^$\\\r\n])+?(?<!\s)\$(?!\d)/u,
    /!?\[\[[^\]\r\n]+?\]\]/u,
    /\[![\p{L}\p{N}_-]+(?:\|[^\]\r\n]+)?\][+-]?/u,
    /\[[^\]\r\n]+?::[^\]\r\n]+?\]/u,
    /==[^\s=](?:[^\r\n]*?[^\s=])??==/u,
    /(?<![\p{L}\p{N}_])#[\p{L}\p{N}][\p{L}\p{N}_/-]*/u,
    /\[[ xX]\](?=[^\s[(:])/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gu',
);

const textOf = (...pieces: string[]) =>
  fc.array(fc.constantFrom(...pieces), { maxLength: 14 }).map((parts) => parts.join(''));

test('the scan finds what the pattern describes', () => {
  const pieces = ['$', '$$', '[', '[[', ']', ']]', '!', '=', '==', '#', ':', '::', '|', 'ñ', '1', ' ', '\n', '\\', 'x'];
  fc.assert(
    fc.property(textOf(...pieces, '-', '😀'), (text) => {
      // Both sides count in UTF-16 units, so the tag in `😀#x` has the index 2.
      const expected = [...text.matchAll(PATTERN)].map((match) => ({ index: match.index, text: match[0] }));
      expect(findConventionMatches(text)).toEqual(expected);
    }),
    { numRuns: 5000, seed: 1 },
  );
});

test('the parser takes the same formulas as the scan', () => {
  fc.assert(
    fc.property(textOf('$', '$$', 'a', '1', ' ', '\na', '\\'), (middle) => {
      // The letters at both ends, and the one after each line break, keep blank lines and blanks
      // at the edge of a line from changing what the parser sees as one paragraph.
      const text = `a${middle}a`;
      const taken: string[] = [];
      fromMarkdown(text, {
        extensions: [{ text: { [36]: mathConstruct } }],
        mdastExtensions: [
          {
            enter: {
              qvMath(token) {
                taken.push(this.sliceSerialize(token));
              },
            },
          },
        ],
      });
      // No piece can form a convention other than a formula, so the matches need no filter.
      expect(taken).toEqual(findConventionMatches(text).map((match) => match.text));
    }),
    { numRuns: 5000, seed: 1 },
  );
});

/** Openings without an end: a scan that looks for it from each of them would run for minutes. */
test.each([
  '[',
  '$',
  '=',
  '#',
  '[\n',
  '$\n',
  '=\n',
  '[[',
  '[a::',
  '[!a|',
  '==a ',
  '\\$',
  '[[quenvarlis:',
  '[[quenvarlis:note:1|\\[',
])('%j a hundred thousand times holds nothing', (opening) => {
  const text = opening.repeat(100_000);
  expect([findConventionMatches(text), findWikiLinks(text)]).toEqual([[], []]);
});
