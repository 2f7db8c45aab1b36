/*
 * Draws random notes from weighted lists of Markdown lines, cuts them and compares the pieces with
 * the whole. For each note the pieces' own texts must join to the same characters, and their
 * blocks, parsed piece by piece, must equal those of a single parse. Cuts are counted over the
 * runs, since a text left whole passes both checks.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { cutMarkdown } from './cut-markdown';
import { ownTextStart } from './definitions';

const { parse } = await noteMarkdown();

const plain = [
  'text',
  '# H',
  '    code',
  '- item',
  '  - deeper',
  '1. item',
  '  in the item',
  '> quote',
  '***',
  '| a |\n| - |',
];
const named = ['[a][b] [^1]', '[B] and [^2]', '[c\nd]'];
/**
 * Labels ignore case and the first definition wins: with "[B]: /other" above "[b]: /url", a piece
 * that names [b] must carry /other.
 */
const definitions = [
  '[b]: /url',
  '[B]: /other',
  '- [b]: /list',
  '> [b]:\n> /quote',
  '  [c\n d]: /two "t\nt"',
  '[^1]: note',
];
const open = [
  '```',
  '~~~~',
  '  ```',
  '- ```',
  '> ```',
  '$$',
  '$$ x $$',
  '<!--',
  '-->',
  '<pre>',
  '</pre>',
  '<div>',
  '</div>',
];
const others = [
  '\u00a0',
  '===',
  'a\rb',
  '[x]',
  '<details class="qv-toggle">',
  '</details>',
  '<br />',
  '<?x',
  '[^2]: - a\n\n      [b]: /in',
];

const line = fc.oneof(
  { weight: 8, arbitrary: fc.constantFrom(...plain) },
  { weight: 3, arbitrary: fc.constantFrom(...named) },
  { weight: 3, arbitrary: fc.constantFrom(...definitions) },
  { weight: 1, arbitrary: fc.constantFrom(...open) },
  { weight: 1, arbitrary: fc.constantFrom(...others) },
);
/**
 * One joint in four puts a plain paragraph between blank lines, which gives the cutter a place to
 * cut.
 */
const text = fc
  .array(fc.tuple(line, fc.constantFrom('\n', '\n\n', '\n\n', '\n\ntext\n\n')), { maxLength: 12 })
  .map((lines) => lines.flat().join(''));

test('the pieces of any text parse to the document of the whole', () => {
  let cuts = 0;
  fc.assert(
    fc.property(text, (markdown) => {
      const pieces = cutMarkdown(markdown, 10);
      cuts += pieces.length - 1;
      expect(pieces.map((piece) => piece.slice(ownTextStart(piece))).join('')).toBe(markdown);
      const joined = pieces.flatMap((piece) => parse(piece).children.map((block) => block.toJSON() as unknown));
      expect(joined).toEqual(parse(markdown).children.map((block) => block.toJSON() as unknown));
    }),
    { numRuns: 2_000 },
  );
  expect(cuts).toBeGreaterThan(1000);
}, 60_000);
