/*
 * Opens long notes in pieces in a real browser and checks that the saved text stays the same, byte
 * for byte, except where someone typed. Most tests split the text themselves first, only to prove
 * that it is long enough to be cut, and then open the whole of it with `openNote`. They compare
 * the text before and after a typed letter, at places that came in with different pieces. The last
 * test drives `openDocumentProgressively` by hand on a bare editor, to watch filters, undo,
 * selection and scroll position.
 */
import { openNote } from '@dev/testing/editor';
import { defaultValueCtx, Editor, editorViewCtx, parserCtx, rootCtx, serializerCtx } from '@milkdown/kit/core';
import { undoDepth } from '@milkdown/kit/prose/history';
import { EditorState, Plugin, TextSelection } from '@milkdown/kit/prose/state';
import { expect, test, vi } from 'vitest';
import { buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { ownTextOf } from '../markdown/cutting/own-text';
import { notePlugins } from './plugin-list';
import { openDocumentProgressively, splitForProgressiveOpen } from './progressive-open';

/**
 * Different spellings of the same Markdown: three bullet signs, closed and underlined headings,
 * line ends with and without a carriage return. A save that wrote any of them in one uniform style
 * would fail the comparison.
 */
const SECTIONS = [
  '# Plan #\n\n\n*  star\n*  star\n\n1) one\n2) two\n\n\n',
  'Setext  \n======\r\n\r\n+ plus\r\n+ plus\r\n\r\n| a |b|\r\n|---|:-:|\r\n| 1 |   2 |\r\n\r\n',
  '## Words\n\n- dash\n\n      code\n\nSome *stars*, _lines_ & R&D\\\nnext [there][ref]\n\n* * *\n\n<br />\n\n',
];

/**
 * The text ends up somewhat longer than `chars`, since the loop only stops after a whole part. The
 * definition of `ref` stands in a quote at the very end, so links in early pieces point to
 * something that only the last piece holds.
 */
function longText(chars: number): string {
  let text = '\n\n';
  for (let part = 0; text.length < chars; part += 1)
    text += `${SECTIONS[part % 3]}Part ${part} ${'word '.repeat(40)}end\n\n`;
  return `${text}> [ref]: https://example.org\n\nPart last\n`;
}

test('a note written in many ways keeps every byte around an edit, also where two pieces meet', async () => {
  const text = longText(150_000);
  // When nothing is cut, the empty `rest` makes the next expectation fail, instead of a crash on
  // null here.
  const { first, rest } = splitForProgressiveOpen(text) ?? { first: '', rest: [] };
  expect(rest.length).toBeGreaterThan(2);
  const note = await openNote(text);
  expect(note.text()).toBe(text);

  // With the `s` flag the dot also crosses line ends, so this finds the last numbered part of the
  // first piece, close to where the second one joins. The space after the number keeps "Part 1 "
  // from matching "Part 10 ".
  const [lastOfFirst = ''] = first.match(/Part \d+ (?!.*Part)/s) ?? [];
  for (const words of [lastOfFirst, 'Part 0 ', 'Part last']) {
    const before = note.text();
    note.select(words, 'after');
    await note.type('x');
    expect(note.text()).toBe(before.replace(words, `${words}x`));
  }
  note.close();
});

test('a long transcript opens turn by turn, and an edit changes nothing else in it', async () => {
  const turns = Array.from({ length: 300 }, (_, index) => ({
    text: `Turn ${index} ${'word '.repeat(20)}`,
    start: index,
  }));
  // Only the first closing tag is replaced, so a single image gets in between the turns.
  const section = buildTranscriptSectionHtml({ label: 'Talk', turns }).replace('</div>', '</div>\n\n![s](s.png)');
  const text = `Before\n\n${section}\n\nAfter\n\nSee [it][ref]\n\n[ref]: /url\n`;
  const { first, rest } = splitForProgressiveOpen(text) ?? { first: '', rest: [] };
  expect(first.length).toBeLessThan(7_000);
  expect(rest.length).toBeGreaterThan(10);
  const note = await openNote(text);
  expect(note.view.state.doc.child(1).childCount).toBe(301);
  expect(note.text()).toBe(text);

  note.select('After', 'after');
  await note.type('!');
  expect(note.text()).toBe(text.replace('After', 'After!'));
  note.select('Turn 200', 'after');
  await note.type('!');
  const before = text.replace('After', 'After!').split('\n');
  const changed = note
    .text()
    .split('\n')
    .filter((line, index) => line !== before[index]);
  // Lines are compared by index, which works because typing "!" adds no line. Besides the turn
  // itself, one line that opens a `div` changes with it.
  expect(changed.map((line) => line.slice(0, 9))).toEqual(['<div clas', 'Turn 200!']);
  note.close();
});

test('a note that is one long list opens item by item, and an edit changes nothing else in it', async () => {
  // Every third item holds a nested list, and only the item at index 700 is followed by an empty
  // line. That one line makes the whole list loose, though it lies far beyond the first piece, so
  // items already shown must take on the spread too.
  const items = Array.from({ length: 1_200 }, (_, index) => {
    return `${index + 1}. [ ] Item ${index}, *some* words\n${index % 3 ? '' : '      * deeper\n'}${index === 700 ? '\n' : ''}`;
  });
  const text = items.join('');
  const { first, rest } = splitForProgressiveOpen(text) ?? { first: '', rest: [] };
  expect(first.length).toBeLessThan(7_000);
  expect(rest.length).toBeGreaterThan(5);
  const note = await openNote(text);
  expect(note.view.state.doc.children.map(({ childCount, attrs }) => [childCount, attrs['spread']])).toEqual([
    [1_200, true],
  ]);
  expect(note.view.dom.querySelectorAll('ol[data-spread=true] > li')).toHaveLength(1_200);
  expect(note.text()).toBe(text);

  note.select('Item 900', 'after');
  await note.type('!');
  expect(note.text()).toBe(text.replace('Item 900', 'Item 900!'));
  note.close();
});

const words = (index: number) => `Word ${index} and *some* [more](https://example.org/${index})`;

test.each([
  ['lines without an empty one between', (index: number) => `${words(index)}\n`, ''],
  ['a paragraph of one line', (index: number) => `${words(index)} `, ''],
  ['a quote in a quote', (index: number) => `> > ${words(index)}\n${index % 9 ? '' : '> >\n'}`, ''],
  ['a table', (index: number) => `| ${index}  |${words(index)}|\n`, '| a | b |\n|---|:-:|\n'],
  ['code', (index: number) => `  ${words(index)}\n${index % 9 ? '' : '\n'}`, '~~~js\n'],
])('%s opens in pieces, and an edit changes nothing else in it', async (_name, line, start) => {
  // Takes the last space off the one-line paragraph; the other texts end in a line break and stay
  // as they are.
  const text = `${start}${Array.from({ length: 600 }, (_, index) => line(index)).join('')}`.replace(/ ?$/, '');
  const { first, rest } = splitForProgressiveOpen(text) ?? { first: '', rest: [] };
  expect(first.length).toBeLessThan(7_000);
  expect(rest.length).toBeGreaterThan(2);
  const note = await openNote(text);
  expect(note.text()).toBe(text);
  // The last word is in the first block, so the pieces grew one block instead of each starting its
  // own.
  expect(note.view.state.doc.firstChild?.textContent).toContain('Word 599');

  // In a table the columns get new widths with every edit.
  const lettersOf = (saved: string) => (start.startsWith('|') ? saved.replace(/[ -]+/g, '') : saved);
  // The third round types into what the first one wrote: "Word 3 " becomes "Word 3x ", then "Word
  // 3xx ".
  for (const words of ['Word 3 ', 'Word 400 ', 'Word 3x ']) {
    const before = note.text();
    note.select(words.trimEnd(), 'after');
    await note.type('x');
    expect(lettersOf(note.text())).toBe(lettersOf(before.replace(words, `${words.trimEnd()}x `)));
  }
  note.close();
});

test('only a long Markdown note without blocks of an office document opens in pieces', () => {
  const text = 'A line.\n\n'.repeat(1_000);
  // The limit itself counts as long: 7,999 characters open in one go, 8,000 are cut.
  expect(splitForProgressiveOpen(text.slice(0, 7_999))).toBeNull();
  const { first, rest } = splitForProgressiveOpen(text.slice(0, 8_000)) ?? { first: '', rest: [] };
  expect(first + rest.join('')).toBe(text.slice(0, 8_000));
  expect(splitForProgressiveOpen(`${text}<!-- quenvarlis-office:v2 -->`)).toBeNull();
  // One word of 120,000 characters offers no place to cut, so length alone isn't enough.
  expect(splitForProgressiveOpen('word'.repeat(30_000))).toBeNull();
});

test('what comes in later passes no filter, answers no undo and leaves the person where they read', async () => {
  const text = longText(100_000);
  const { first, rest } = splitForProgressiveOpen(text) ?? { first: '', rest: [] };
  const root = document.createElement('div');
  root.style.cssText = 'height: 300px; overflow: auto';
  document.body.append(root);
  // Returning false would reject every transaction that goes through the usual `apply`, so a piece
  // sent that way would be missing from the note as well as counted here.
  const filter = vi.fn(() => false);
  const { ctx } = await Editor.make()
    .config((config) => {
      config.set(rootCtx, root);
      config.set(defaultValueCtx, first);
    })
    .use(notePlugins({ journalFilter: new Plugin({ filterTransaction: filter }) }))
    .create();
  const view = ctx.get(editorViewCtx);
  const { doc, plugins } = view.state;
  const selection = TextSelection.create(doc, 2, 4);
  view.updateState(EditorState.create({ doc, plugins, selection }));
  root.scrollTop = 500;
  const parse = ctx.get(parserCtx);

  // Gives up before any piece is read, because the note is no longer current.
  expect(await openDocumentProgressively(view, parse, rest.slice(0, 1), () => false)).toBe(false);
  const broken = openDocumentProgressively(
    view,
    () => {
      throw new Error('no');
    },
    rest,
    () => true,
  );
  await expect(broken).rejects.toThrow('progressive open: a piece of the note could not be read');
  // Neither failed run left anything behind, as blocks are appended only after their whole batch
  // is read. The same view can therefore take all the pieces next.
  expect(ctx.get(serializerCtx)(view.state.doc)).toBe(ownTextOf(first));

  expect(await openDocumentProgressively(view, parse, rest, () => true)).toBe(true);
  expect(ctx.get(serializerCtx)(view.state.doc)).toBe(text);
  expect(filter).not.toHaveBeenCalled();
  expect(undoDepth(view.state)).toBe(0);
  expect(view.state.selection).toMatchObject({ anchor: 2, head: 4 });
  expect(root.scrollTop).toBe(500);
  root.remove();
});
