/*
 * Reads and writes notes as a whole: a long one of mixed styles, README files from installed
 * packages, and texts that are extreme in depth or length. What nobody edits must come back
 * exactly, and an edit may touch only its own block. Notes nested too deeply to edit are opened
 * read-only, while merely long ones must stay editable.
 */
import { openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { registrationOf } from './source-record';

const HEAD = '---\ntags: [a]\n---\n<!--qv-text font=serif size=large spacing=normal-->\n\n';
const BLOCKS = [
  'Title #\n=======',
  '+ one\n+ two  ~gone~',
  '* star\r\n* star\r\n\r\n    more',
  '1) first\n2) second',
  'A [link][ref] and a note[^1].  ',
  '| a |b|\n|---|:-:|\n| 1 |   2 |',
  '[ref]: https://example.org/a_b  "T"\n\n* * *',
  'Some *stars* and _lines_ & R&D\\\nnext',
  '[^1]: The note.',
  '<section class="mine">\n\nraw\n\n</section>',
  '~~~ sh\necho  "hi"\n~~~',
  '- [x] done\n- [ ]  open',
];
const note = `${HEAD}${Array.from({ length: 300 }, (_, index) => BLOCKS[index % BLOCKS.length]).join('\n\n')}\n\n\n`;

test('a long note of mixed styles is what it was, and an edit in its middle changes one line', async () => {
  // The 12 blocks repeat 25 times, and so does "R&D". Replacing a string changes the first one
  // only, which gives the selection below a single place to find.
  const open = await openNote(note.replace('R&D', 'R&D here'));
  expect(open.text()).toBe(note.replace('R&D', 'R&D here'));
  open.select('R&D here', 'after');
  await open.type(', too');
  expect(open.text()).toBe(note.replace('R&D', 'R&D here, too'));
  open.close();
});

const readmes = import.meta.glob<string>(
  '/node_modules/{@babel,@floating-ui,@lezer,@milkdown,@types,[m-z]*}/**/README.md',
  {
    query: '?raw',
    import: 'default',
  },
);

test('files that nobody here wrote keep every byte outside the block that is changed', async () => {
  const { parse, write } = await noteMarkdown();
  for (const [name, load] of Object.entries(readmes).slice(0, 50)) {
    const text = await load();
    const document = parse(text);
    expect(write(document), name).toBe(text);

    const position = textInTheMiddle(document);
    const changed = document.resolve(position).index(0);
    const { record, block } = registrationOf(document.child(changed)) ?? {};
    const { start, end } = record?.blocks[block ?? 0] ?? { start: 0, end: 0 };
    const saved = write(EditorState.create({ doc: document }).tr.insertText('Q', position).doc);
    expect(saved.slice(0, start), name).toBe(text.slice(0, start));
    // Measured from the end, because the changed block has another length now: with 100 characters
    // and a block that ends at 40, the last 60 must be equal.
    expect(saved.slice(saved.length - (text.length - end)), name).toBe(text.slice(end));
    // Without this, an edit that was never written would pass both comparisons above.
    expect(saved, name).not.toBe(text);
  }
});

function textInTheMiddle(document: Node): number {
  const places: number[] = [];
  document.descendants((node, position) => {
    if (node.isTextblock && !node.type.spec.code) places.push(position + 1);
  });
  // Of five text blocks this takes the third. A document without any falls back to position 1.
  return places[Math.floor(places.length / 2)] ?? 1;
}

test.each([
  ['quotes nested 150 deep', '>'.repeat(150) + ' x\n'],
  ['100,000 brackets', '['.repeat(100_000)],
  ['footnotes and quotes in each other', `${'[^a]: > '.repeat(700)}word\n`],
  ['the same at the end of a long note', `${'Some words\n\n'.repeat(10_000)}${'[^a]: > '.repeat(700)}word\n`],
  ['front matter without an end', '---\ntags: [a]\n\n# Title\n'],
])('%s: the note can be read and stays as it is', async (_name, text) => {
  const open = await openNote(text);
  expect(open.view.editable).toBe(false);
  // The last characters include Markdown signs, as in `>>> x` for the quotes, so the note is shown
  // as its source.
  expect(open.view.state.doc.textContent).toContain(text.trim().slice(-5));
  // A view that isn't editable still accepts transactions from code. Even such a change must not
  // reach the text.
  open.view.dispatch(open.view.state.tr.insertText('x', 1));
  expect(open.text()).toBe(text);
  open.close();
});

test.each([
  ['a log of 5,000 lines', '[12:30] [some info] words\n'.repeat(5_000)],
  ['20,000 short lines', `some words\n${'a\n'.repeat(20_000)}the end\n`],
])('%s in one paragraph can be edited, also after a change on another device', async (_name, text) => {
  const note = await openNote(text);
  note.select('words', 'after');
  await note.type('!');
  expect(note.text()).toBe(text.replace('words', 'words!'));
  // The content from outside replaces the note after a local edit. It has to keep that edit, and
  // the long paragraph must not make the note read-only on this way either.
  await note.give({ content: `${note.text()}and more\n` });
  expect(note.view.editable).toBe(true);
  expect(note.text()).toBe(`${text.replace('words', 'words!')}and more\n`);
  note.close();
});
