/*
 * Checks callouts, and the boxes and lists they can be nested with, from stored text to document
 * and back. Fixed cases type into callouts in an open editor and tell markers from plain quotes. A
 * generated test then builds nested notes, expects each to be written exactly as it was read,
 * edits the document without an editor view, and compares the result with what its saved text
 * reads as.
 */
import { openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState, type Transaction } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';

const { parse, write } = await noteMarkdown();

test.each([
  ['> [!note]\n> X\n', '> [!note]\n> Xy\n'],
  ['> [!TIP]+ *a* `b`\n>\n> - c\n>   > [!my-type] X\n', '> [!TIP]+ *a* `b`\n>\n> - c\n>   > [!my-type] Xy\n'],
  ['>[!tip]-\t1. a  \n>X\n', '> [!tip]- 1. a\n> Xy\n'],
  [
    '> [!tip] a\r\n> ```\r\n> b\r\n>\r\n>\r\n> X\r\n> ```\r\n',
    '> [!tip] a\r\n> ```\r\n> b\r\n>\r\n>\r\n> Xy\r\n> ```\r\n',
  ],
  ['> [!tip]\n> # X\n', '> [!tip]\n> # Xy\n'],
  ['<aside data-variant="info">X<br>b</aside>\n', '> [!info]\n> Xy b\n'],
])('an edit inside the callout %j', async (text, saved) => {
  const note = await openNote(text);
  expect(note.view.state.doc.firstChild?.type.name).toBe('callout_block');
  note.select('X', 'after');
  await note.type('y');
  expect(note.text()).toBe(saved);
  note.close();
});

// A type has to begin with a letter and hold no spaces, and the marker has to open the quote's
// first paragraph as plain text, not as code, a link or an escape.
test.each([
  '> [!two words] a',
  '> [!2nd] a',
  '> # [!tip]',
  '> \\[!tip] a',
  '> `[!tip]` a',
  '> [!tip](b)',
  '> a [!tip]',
])('%j is a quote', (text) => {
  expect(parse(text).firstChild?.type.name).toBe('blockquote');
});

// Boxes in boxes, and whatever else a note may hold in them

const quoted = (text: string) => text.replace(/^(?=.)/gm, '> ').replace(/^$/gm, '>');
const toggle = ([collapsed, text]: [boolean, string]) =>
  `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="${collapsed}">\n\n${text}\n\n</details>`;
/**
 * The first marker's width indents the lines that follow: `1. ` gives three spaces, and the second
 * item then starts with `2. `.
 */
const list = ([marker, text, gap]: [string, string, string]) => {
  const [indent = ''] = /^\s*\S+ /.exec(marker) ?? [];
  const item = text.replace(/\n(?=.)/g, `\n${' '.repeat(indent.length)}`);
  return `${marker}${item}${gap}${indent.replace('1', '2')}next`;
};

const marker = fc
  .tuple(
    fc.constantFrom('tip', 'WARNING', 'my-type_2', 'constructor'),
    fc.constantFrom('', '+', '-'),
    fc.constantFrom('', ' Title', '\t **Bold** and `code`  ', ' 1. Pack', ' - #tag', ' <u>u</u> [[Note]]', ' *a'),
  )
  .map(([type, fold, title]) => `[!${type}]${fold}${title}`);

/**
 * As the nesting grows, `oneof` leans towards its first entry, so the plain texts have to stay
 * first for the notes to end.
 */
const { blocks } = fc.letrec<{ block: string; blocks: string }>((tie) => ({
  block: fc.oneof(
    { depthSize: 'small' },
    fc.constantFrom('one', 'two *words* & more', '$5 and 6$', 'a\nb', 'a  \nb', 'a\\\nb', '\\- no list'),
    fc.constantFrom(
      '# Heading',
      'a\n===',
      '***',
      '```\na\n\n\n b\n```',
      '    code',
      '| a |\n| - |\n| b |',
      '<!-- c -->',
    ),
    fc.constantFrom('2. two\n3. three', '- [ ]\n- [x] done', '-'),
    marker.map(quoted),
    fc.tuple(marker, fc.constantFrom('\n', '\n\n'), tie('blocks')).map((parts) => quoted(parts.join(''))),
    tie('blocks').map(quoted),
    fc.tuple(fc.boolean(), tie('blocks')).map(toggle),
    fc.tuple(fc.constantFrom('- ', '1. ', '- [ ] x\n  '), tie('blocks'), fc.constantFrom('\n', '\n\n')).map(list),
  ),
  blocks: fc.array(tie('block'), { minLength: 1, maxLength: 3 }).map((all) => all.join('\n\n')),
}));

/** What a person can do at a block; null where it can't be done. */
const EDITS: Record<string, (tr: Transaction, position: number, block: Node) => Transaction | null> = {
  // The space parts the letter from the text behind it; in an empty block it would end the line,
  // where Markdown doesn't keep it.
  type: (tr, position, block) =>
    block.isTextblock ? tr.insertText(block.content.size > 0 ? 'Q ' : 'Q', position + 1) : null,
  // A first child stays, since a callout must begin with a paragraph. Blocks directly in the note
  // stay as well.
  delete: (tr, position, block) => {
    const place = tr.doc.resolve(position);
    const isFree = /^(?:callout|toggle|blockquote|list_item)/.test(place.parent.type.name) && place.index() > 0;
    return isFree ? tr.delete(position, position + block.nodeSize) : null;
  },
  // Works on the whole note, whatever block was chosen. Setting attributes moves nothing, so the
  // positions stay right during the walk.
  tighten: (tr) => {
    tr.doc.descendants((node, position) => {
      if ('gap' in node.attrs) tr.setNodeAttribute(position, 'gap', false);
      if ('spread' in node.attrs) tr.setNodeAttribute(position, 'spread', false);
    });
    return tr;
  },
};

test('a note of boxes is what it was, and after an edit what is on screen', () => {
  const edits = fc.subarray(Object.keys(EDITS), { minLength: 1 });
  fc.assert(
    fc.property(blocks, fc.boolean(), edits, fc.nat(), (unixText, isWindows, chosen, at) => {
      const text = isWindows ? unixText.replace(/\n/g, '\r\n') : unixText;
      const before = parse(text);
      // Compares the raw text, so Windows line ends have to come back, too.
      expect(write(before)).toBe(text);

      let after = before;
      for (const edit of chosen) {
        // Collected anew for each edit, because the one before may have removed blocks or changed
        // their positions.
        const places: [number, Node][] = [];
        after.descendants((node, position) => {
          if (node.isBlock) places.push([position, node]);
        });
        // One number picks the block for every edit: 7 among 5 blocks takes the one at index 2.
        const [position, block] = places[at % places.length] ?? [0, after];
        // An edit that can't be done there leaves the document as it was.
        after = EDITS[edit]?.(EditorState.create({ doc: after }).tr, position, block)?.doc ?? after;
      }
      const saved = write(after);
      expect(shown(parse(saved)), saved).toEqual(shown(after));
    }),
    { numRuns: 400, seed: 1, interruptAfterTimeLimit: 20_000 },
  );
}, 60_000);

/** Without the air between blocks, and without the empty lines at a callout's ends, where typing goes on. */
function shown(node: Node): unknown {
  const { spread: _spread, gap: _gap, ...attrs } = node.attrs;
  const isFull = (child: Node) => !child.isTextblock || child.content.size > 0;
  // An empty paragraph, one that isn't, and another empty one are cut to `slice(1, 2)`. With
  // nothing but empty ones both searches give -1, and `slice(0, 0)` leaves no children.
  const children =
    node.type.name === 'callout_block'
      ? node.children.slice(Math.max(node.children.findIndex(isFull), 0), node.children.findLastIndex(isFull) + 1)
      : node.children;
  // Marks are compared by type alone, without their attributes.
  const marks = node.marks.map(({ type }) => type.name);
  return { type: node.type.name, text: node.text, attrs, marks, children: children.map(shown) };
}
