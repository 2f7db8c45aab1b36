/*
 * Checks with random notes that cutting loses nothing, for whole blocks and for transcripts that
 * are cut inside. The generators build on each other: lines make texts, and texts become the turns
 * of a transcript. Pieces of plain text only need their blocks put in a row, while a transcript's
 * pieces must first be joined again where one goes on with the block before it. Both tests also
 * count cuts, because text left whole would pass.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { cutMarkdown } from './cut-markdown';
import { cutTranscripts } from './cut-transcripts';
import { ownTextOf, restLevels } from './own-text';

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
 * "[b]: some words" defines nothing, as only a title may follow the address, so a later "[b]:
 * /url" still counts.
 */
const definitions = [
  '[b]: /url',
  '[b]: some words',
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
const text = fc
  .array(fc.tuple(line, fc.constantFrom('\n', '\n\n', '\n\n', '\n\ntext\n\n')), { maxLength: 12 })
  .map((lines) => lines.flat().join(''));
/**
 * One text in four begins with a byte-order mark, which the joined pieces must give back.
 */
const file = fc.tuple(fc.constantFrom('', '', '', '\uFEFF'), text).map((parts) => parts.join(''));

const SECTION = '<section class="qv-transcription-block" data-label="a">';
/**
 * Two in eleven are stray lines or lone tags, so sections also close early, nest or stay open.
 */
const spoken = fc.oneof(
  { weight: 9, arbitrary: text.map((said) => `<div class="qv-turn">\n\n${said}\n\n</div>`) },
  { weight: 1, arbitrary: line },
  { weight: 1, arbitrary: fc.constantFrom('<div class="qv-turn">', '</div>', '</section>', SECTION) },
);
const transcript = fc
  .array(spoken, { minLength: 1, maxLength: 5 })
  .map((items) => [SECTION, ...items, '</section>'].join('\n\n'));

test('the pieces of a transcript parse to the transcript', () => {
  let cuts = 0;
  const note = fc.array(fc.oneof(transcript, line), { minLength: 1, maxLength: 3 }).map((parts) => parts.join('\n\n'));
  fc.assert(
    fc.property(note, (markdown) => {
      const pieces = cutMarkdown(markdown, 10).flatMap((piece) => cutTranscripts(piece, 10));
      expect(pieces.map(ownTextOf).join('')).toBe(markdown);
      const blocks: Node[] = [];
      for (const piece of pieces) {
        const [first, ...others] = parse(piece).children;
        // A piece with open levels goes on with the last block so far, which is taken off here to
        // be put back longer.
        const open = restLevels(piece) > 0 ? blocks.pop() : undefined;
        cuts += open ? 1 : 0;
        // Blocks A, S(1) and a piece that parses to S(2), B give A, S(1, 2), B. The copy keeps the
        // type and attributes of the earlier S, and only the content of the later one is used.
        if (first) blocks.push(open ? open.copy(open.content.append(first.content)) : first, ...others);
      }
      const json = (block: Node) => block.toJSON() as unknown;
      expect(blocks.map(json)).toEqual(parse(markdown).children.map(json));
    }),
    { numRuns: 800, seed: 1 },
  );
  // Only joins inside a block count here, not cuts between blocks. The fixed seed keeps the number
  // from varying by chance.
  expect(cuts).toBeGreaterThan(100);
}, 60_000);

test('the pieces of any text parse to the document of the whole', () => {
  let cuts = 0;
  fc.assert(
    fc.property(file, (markdown) => {
      const pieces = cutMarkdown(markdown, 10);
      cuts += pieces.length - 1;
      expect(pieces.map(ownTextOf).join('')).toBe(markdown);
      const joined = pieces.flatMap((piece) => parse(piece).children.map((block) => block.toJSON() as unknown));
      expect(joined).toEqual(parse(markdown).children.map((block) => block.toJSON() as unknown));
    }),
    { numRuns: 2_000, seed: 1 },
  );
  expect(cuts).toBeGreaterThan(1000);
}, 60_000);
