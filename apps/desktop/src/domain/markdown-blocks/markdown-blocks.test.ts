/*
 * Checks how Markdown is cut into blocks, how images find their text, and how long texts are
 * split. Hand-written cases fix the block borders and the owner of each image. Random texts are
 * split and each piece is parsed alone with remark; the top-level nodes, moved to their place in
 * the whole, must equal those of the uncut text. The last tests cover HTML elements around
 * headings and very long repetitive input.
 */
import fc from 'fast-check';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, test } from 'vitest';
import { assignImagesToTextBlocks } from './assign-images';
import { splitMarkdownBySize } from './split';
import { tokenizeMarkdownBlocks } from './tokenize';

test('lines become the blocks that people see', () => {
  const markdown = [
    '# Title',
    'one',
    'two',
    '- [ ] task',
    '  more',
    'after',
    '![a](b_(c).png) <img src="d">',
    '![e](f)',
    '',
    '![g](h)',
    'See ![i](j)',
  ].join('\n');
  const shown = tokenizeMarkdownBlocks(markdown).map((token) => [
    token.kind === 'text' ? token.textKind : token.kind,
    token.text,
  ]);
  // An indented plain line stays with its list item, while "after" has no indent and starts a
  // paragraph. Image lines form one token up to the blank line.
  expect(shown).toEqual([
    ['heading', '# Title'],
    ['paragraph', 'one\ntwo'],
    ['list_item', '- [ ] task\n  more'],
    ['paragraph', 'after'],
    ['image', '![a](b_(c).png) <img src="d">\n![e](f)'],
    ['image', '![g](h)'],
    ['paragraph', 'See ![i](j)'],
  ]);
});

test('an image belongs to the text around it or to the nearer one', () => {
  // Images are single letters in brackets here: "(1)" in the text stands for the first.
  const blocksOf = (text: string): [string, readonly number[]][] => {
    const markdown = text.replace(/\((\d)\)/g, '![]($1)');
    const images = [...markdown.matchAll(/!\[\]\((\d)\)/g)].map((match) => ({
      start: match.index,
      length: match[0].length,
      order: Number(match[1]),
      promptRef: `image ${match[1]}`,
    }));
    // The images go in backwards, so the expected orders hold only if the function sorts them by
    // their start.
    return assignImagesToTextBlocks(markdown, images.toReversed()).map((block) => [
      block.text || block.kind,
      block.imageOrders,
    ]);
  };
  // Line breaks decide between neighbours: in the second case two lie above the image and one
  // below, so B gets it; in the third it is one each, and A above wins.
  const cases: [markdown: string, blocks: [string, number[]][]][] = [
    [
      'A\n(1)\n\nB',
      [
        ['A', [1]],
        ['B', []],
      ],
    ],
    [
      'A\n\n\n(1)\nB',
      [
        ['A', []],
        ['B', [1]],
      ],
    ],
    [
      'A\n\n(1)\nB',
      [
        ['A', [1]],
        ['B', []],
      ],
    ],
    [
      '## ~~Done~~\n(1)\n\n\nB',
      [
        ['## ~~Done~~', []],
        ['B', [1]],
      ],
    ],
    [
      'A\n\n\n(1)\n(2)\n\n\n\nB',
      [
        ['A', [1, 2]],
        ['B', []],
      ],
    ],
    [
      '(1)\n\n(2)',
      [
        ['image_only', [1]],
        ['image_only', [2]],
      ],
    ],
  ];
  expect(cases.map(([markdown]) => [markdown, blocksOf(markdown)])).toEqual(cases);

  // The line "A" ends at 2 and the image at 2 + 6 = 8, so the image stretches the block, and the
  // blank line behind stays out.
  const [block] = assignImagesToTextBlocks('A\n![](1)\n\n', [{ start: 2, length: 6, order: 4, promptRef: 'img' }]);
  expect(block).toMatchObject({ id: 1, start: 0, end: 8, markdown: 'A\n![](1)', promptRefs: ['img'] });
});

const parser = unified().use(remarkParse).use(remarkGfm);

/** The top-level blocks of a text, with their places. */
function outline(markdown: string, offset = 0): string[] {
  return parser
    .parse(markdown)
    .children.map(
      ({ type, position }) =>
        `${type} ${offset + (position?.start.offset ?? 0)}-${offset + (position?.end.offset ?? 0)}`,
    );
}

test('the pieces of any text parse to the document of the whole', () => {
  const plain = [
    'text',
    '# H',
    '## H\r',
    '    code',
    '- item',
    '1. item',
    '  in the item',
    '> quote',
    '***',
    '| a |\n| - |',
  ];
  const fences = ['```', '``` js', '```js```', '~~~~', '  ```', '> ```', '    ```', '$$', '$$ x $$'];
  const html = [
    '<div>',
    '</div>',
    '<br>',
    '<pre>',
    '</pre>',
    '<!--',
    '-->',
    'a `<!--` b',
    '<!-- <div> -->',
    '`<div>` \\<div>',
  ];
  // Each of these makes the splitter return the text whole, so a higher weight would leave fewer
  // texts with cuts to compare.
  const wholeOnly = ['- [b]: /url', '[b\nc]: /url', '<?x', '- ```'];
  const line = fc.oneof(
    { weight: 8, arbitrary: fc.constantFrom(...plain) },
    { weight: 3, arbitrary: fc.constantFrom(...fences) },
    { weight: 3, arbitrary: fc.constantFrom(...html) },
    { weight: 1, arbitrary: fc.constantFrom('[a][b]', ...wholeOnly) },
  );
  // A cut needs a heading behind a blank line, and the last ending supplies both.
  const lineEnd = fc.constantFrom('\n', '\n\n', '\n\n# H\n\n');
  const text = fc.array(fc.tuple(line, lineEnd), { maxLength: 12 }).map((lines) => lines.flat().join(''));
  let cuts = 0;
  fc.assert(
    fc.property(text, (markdown) => {
      const pieces = splitMarkdownBySize(markdown, 10);
      cuts += pieces.length - 1;
      expect(pieces.join('')).toBe(markdown);
      expect(pieces.slice(0, -1).filter((piece) => piece.length < 10)).toEqual([]);

      let offset = 0;
      const joined = pieces.flatMap((piece) => {
        offset += piece.length;
        // The offset already includes this piece, so its own length comes off again to give its
        // start.
        return outline(piece, offset - piece.length);
      });
      expect(joined).toEqual(outline(markdown));
    }),
    { numRuns: 200, seed: 1 },
  );
  // A splitter that never cut would pass all the comparisons above; this total proves that they
  // met real cuts.
  expect(cuts).toBeGreaterThan(20);
}, 20_000);

test('a text is cut before headings, and never inside an element that is still open', () => {
  const section = (title: string): string => `# ${title}\n\n${'x'.repeat(20)}\n\n`;
  // A section has 5 + 20 + 2 = 27 characters, enough for a piece of 20; two make 54, which stays
  // whole under a limit of 60.
  expect(splitMarkdownBySize(section('A') + section('B') + section('C'), 20)).toEqual(['A', 'B', 'C'].map(section));
  expect(splitMarkdownBySize(section('A') + section('B'), 60)).toHaveLength(1);

  // The stray closing div takes the count of open divs below zero, after which the splitter gives
  // up on the whole text.
  const closedOtherwise = `<section>\n\n</div>\n\n${section('A')}${section('B')}</section>\n`;
  expect(splitMarkdownBySize(closedOtherwise, 20)).toEqual([closedOtherwise]);
  const toggle = `<div data-toggle>\n\n${section('A')}${section('B')}</div>\n\n`;
  expect(splitMarkdownBySize(toggle + section('C'), 20)).toEqual([toggle, section('C')]);
  // The part up to "# B" has exactly 20 characters, just enough for a cut.
  expect(splitMarkdownBySize(`<pre>\n\n# a\n\n</pre>\n\n${section('B')}`, 20)).toHaveLength(2);
});

/** With a search that starts again at each of these, the text would take minutes. */
test('hostile text is cut like any other', () => {
  const parts = ['[', '![', '![](', '`', '` ``', '<', '<img ', '<a "', '<!--', '\n[', '- '];
  for (const text of parts.map((part) => part.repeat(50_000))) {
    // Even the one-character parts give 50,000 characters, above the default limit of 20,000, so
    // the splitter has to search them.
    expect(splitMarkdownBySize(text)).toEqual([text]);
    expect(tokenizeMarkdownBlocks(text).at(-1)?.end).toBe(text.length);
  }
});
