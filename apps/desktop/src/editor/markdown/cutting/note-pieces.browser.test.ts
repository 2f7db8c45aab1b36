import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { commonEdges } from '@/domain/text-compare/common-edges';
import { appendPieces, cutNote, readPiece } from './note-pieces';
import { ownTextOf, restLevels } from './own-text';
import { joinSourceRecords, rememberLastSourceRecord } from '../source-record';

const { parse, write } = await noteMarkdown();

/** One of the usual texts, and now and then one of the others. */
const mostly = (weight: number, usual: readonly string[], others: readonly string[]) =>
  fc.oneof({ weight, arbitrary: fc.constantFrom(...usual) }, { weight: 1, arbitrary: fc.constantFrom(...others) });

const marker = mostly(12, ['- '], ['* ', '-   ', '-\t', ' - ', '1. ', '-     ', '-']);
const words = mostly(
  4,
  ['milk', '*much* flour', '[ ] open', '[x] done', '- deeper', '# title'],
  ['', '```', '<b>x', '<div>', '<!-- a -->', '$$', '> q', '[b]: /url', '[a][b] [^1]', '- -', '-', '***', '| a |'],
);
const inside = ['  - deeper\n', '\n', '\n\n', '  more\n', '\n  more\n', '\t- deeper\n', '  ```\n  x\n  ```\n'];
const outside = [
  'lazy\n',
  '\nText\n\n',
  '```\n',
  '\n```\n\n',
  ' - near\n',
  '\n    code\n',
  '</b>\n',
  '<br />\n',
  '***\n',
  '\n\u00a0\n',
  '[^1]: note\n',
  '[b]: /other\n',
  '\n[b]: /other\n\n',
  '  [b]: /in\n',
  '  </div>\n',
  '| - |\n',
  '===\n',
  '---\n',
  'a\rb\n',
];
const below = mostly(18, [...inside, ...Array.from({ length: 14 }, () => '')], outside);

const bullets = fc
  .array(fc.tuple(marker, words, below), { minLength: 1, maxLength: 9 })
  .map((items) => items.map(([sign, text, more]) => `${sign}${text}\n${more}`).join(''));
const numbered = fc
  .tuple(fc.constantFrom(0, 1, 7, 98), fc.array(fc.tuple(mostly(6, [''], ['1']), words, below), { maxLength: 9 }))
  .map(([first, items]) =>
    items
      .map(([off, text, more], index) => `${first + index + Number(off)}. ${text}\n${more.replace(/^ {2}/gm, '    ')}`)
      .join(''),
  );
const above = mostly(
  2,
  ['', '# List\n', 'Text\n', 'Text\n\n'],
  [
    '\uFEFF',
    '\n\n',
    '- a\n\n',
    '> q\n',
    '| a |\n| - |\n',
    'a | b\n',
    '```\nx\n```\n',
    '```\n',
    '<div>\n',
    '$$\n',
    '[b]: /url\n\n',
  ],
);
const note = fc
  .tuple(fc.array(fc.tuple(above, fc.oneof(bullets, bullets, numbered)), { maxLength: 2 }), fc.boolean())
  .map(([lists, isFromWindows]) =>
    lists
      .flat()
      .join('')
      .replaceAll('\n', isFromWindows ? '\r\n' : '\n'),
  );

/** With a letter more in one of its texts. */
function edited(document: Node, part: number): Node {
  const places: number[] = [];
  document.descendants((node, position) => {
    if (node.isTextblock && node.content.size > 0) places.push(position + 1);
  });
  const place = places[Math.floor(part * places.length)];
  return place === undefined ? document : EditorState.create({ doc: document }).tr.insertText('q', place).doc;
}

/** One of the usual words mostly, and now and then signs that may have a partner somewhere. */
const inText = fc.oneof(
  { weight: 12, arbitrary: fc.constantFrom('some', 'word', 'and 7', 'a, b.', '(x)') },
  {
    weight: 6,
    arbitrary: fc.constantFrom(
      '*x*',
      '**b c**',
      '_e f_',
      '~~s t~~',
      '==h i==',
      '`code x`',
      '<u>u v</u>',
      '$a b$',
      '$5',
      '#tag',
      'a_b_c',
      '[a b](c)',
      '[info]',
      '[[N o]]',
      '<a@b.c>',
      'https://x.org/a_b',
      '![i](s)',
    ),
  },
  {
    weight: 2,
    arbitrary: fc.constantFrom(
      '*',
      '**',
      '***q',
      '*o',
      'c*',
      'a*b',
      '_o',
      'c_',
      '~',
      '==',
      '`',
      '``',
      '$',
      '$$',
      '\\',
      '\\*',
      '|',
      '[',
      ']',
      '](u)',
      '*[',
      '`]`',
      '[b]',
      '[^1]',
      '<',
      '>',
      '<u>',
      '</u>',
      '<br>',
      '<!-- c',
      '-->',
      '&amp;',
    ),
  },
);
const textLine = fc.tuple(
  mostly(
    16,
    [''],
    ['# ', '- ', '1. ', '> ', '===\n', '---\n', '    ', '\t', '```\n', '| - |\n', '<div>', '$$\n', '[b]: /u\n'],
  ),
  fc.array(inText, { minLength: 1, maxLength: 5 }).map((texts) => texts.join(' ')),
  mostly(14, ['\n'], ['  \n', '\\\n', '\n\n', '\t\n']),
);
const joinedLines = (lines: readonly (readonly string[])[]) => lines.flat().join('');
const paragraph = fc.array(textLine, { minLength: 2, maxLength: 8 }).map(joinedLines);
const cell = mostly(9, ['a', 'b c', '*d*', '1', ''], ['x | y', '\\|', '`|`', '[a][b]']);
const table = fc
  .tuple(fc.array(fc.tuple(cell, cell), { minLength: 1, maxLength: 8 }), mostly(3, [''], ['more\n', '- a\n']))
  .map(([rows, end]) => `| h | i |\n| - | :-: |\n${rows.map(([one, two]) => `| ${one} | ${two} |\n`).join('')}${end}`);
const code = fc
  .tuple(
    fc.constantFrom('```js', '~~~', '````'),
    fc.array(fc.constantFrom('let a = 1;', '', '  b', '> q', '~~~ ', '# c', 'a long line of data, and more'), {
      maxLength: 9,
    }),
    mostly(2, ['end'], ['']),
  )
  .map(([fence, lines, end]) => `${fence}\n${lines.join('\n')}\n${end && `${fence.charAt(0).repeat(4)}\n`}`);
const several = (block: fc.Arbitrary<string>) =>
  fc.array(fc.tuple(block, mostly(3, ['\n'], [''])), { minLength: 1, maxLength: 3 }).map(joinedLines);
const flat = several(fc.oneof({ weight: 4, arbitrary: paragraph }, table, code));
const quoted = (text: string) => text.replace(/^(?=.)/gm, '> ').replace(/^\n/gm, '>\n');
const quote = fc.tuple(flat, fc.constantFrom('', '', 'lazy\n')).map(([text, end]) => quoted(text) + end);
const deepQuote = fc.tuple(flat, quote, flat).map(([above, inside, below]) => quoted(`${above}${inside}\n${below}`));
const longBlocks = several(fc.oneof({ weight: 4, arbitrary: paragraph }, table, code, quote, deepQuote));

/** What a note says. Blanks at the ends of lines say nothing. */
const meaningOf = (document: Node) => JSON.stringify(document.toJSON()).replace(/ +(?=")/g, '');

test.each([
  ['a list', note, 1_500, 700],
  ['a paragraph, a quote, a table or code', longBlocks, 700, 800],
])(
  '%s that is read in pieces is the one that the whole text gives, and is written like it',
  (name, text, numRuns, least) => {
    let cuts = 0;
    fc.assert(
      fc.property(text, fc.double({ min: 0, max: 0.99, noNaN: true }), (markdown, part) => {
        const pieces = cutNote(markdown, 10);
        cuts += pieces.filter((piece) => restLevels(piece) > 0).length;
        expect(pieces.map(ownTextOf).join('')).toBe(markdown);

        const [first, ...rest] = pieces.map((piece) => readPiece(parse, piece));
        const whole = parse(markdown);
        const { tr } = EditorState.create({ doc: whole.type.create(null, first?.blocks) });
        appendPieces(tr, rest);
        joinSourceRecords(tr.doc, first ? [first, ...rest] : []);
        expect(tr.doc.toJSON()).toEqual(whole.toJSON());
        const [written, wanted] = [tr.doc, whole].map((document) => {
          rememberLastSourceRecord(document);
          return [write(document), write(edited(document, part))] as const;
        });
        expect(written?.[0]).toBe(wanted?.[0]);
        const [saved = '', savedWhole = ''] = [written?.[1], wanted?.[1]];
        if (name === 'a list') expect(saved).toBe(savedWhole);
        // Written part by part, a text keeps signs and blanks that the whole would lose.
        const { start, end } = commonEdges(markdown, saved);
        const isOnlyTyped = start + end === markdown.length && saved.length === markdown.length + 1;
        const meanings = [edited(whole, part), parse(savedWhole)].map(meaningOf);
        if (!isOnlyTyped) expect(meanings).toContain(meaningOf(parse(saved)));
      }),
      { numRuns, seed: 1 },
    );
    expect(cuts).toBeGreaterThan(least);
  },
  560_000,
);
