import { openNote } from '@dev/testing/editor';
import { TextSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';

async function openWithSelection(text: string, first: string, last: string) {
  const note = await openNote(text);
  note.select(last, 'after');
  const { to } = note.view.state.selection;
  note.select(first, 'before');
  const { doc, selection, tr } = note.view.state;
  note.view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from, to)));
  return note;
}

test.each([
  ['# big title\n\nx', 'title', 'title', 'title'],
  ['# big title\n\n[a][r] y\n\n[r]: https://x.org\n', 'title', 'y', '# title\n\n[a](https://x.org) y'],
  ['- one\n- two\n  - three\n', 'one', 'two', '- one\n- two'],
  ['> one\n>\n> two\n', 'one', 'two', 'one\n\ntwo'],
  ['| a | b |\n| - | - |\n| one | two |\n', 'b', 'one', '| b   |\n| --- |\n| one |'],
  ['a **b c** d [[Link]] e\n', 'c', 'e', '**c** d [[Link]] e'],
])('of %j, from %j to %j', async (text, first, last, markdown) => {
  const note = await openWithSelection(text, first, last);
  expect(note.handle.getSelectedMarkdown()).toBe(markdown);
  note.select(last);
  expect(note.handle.getSelectedMarkdown()).toBe(last);
  note.close();
});

const NOTE = '+ one\n+ *b*\n\n[a][r]\n\n1\\. two  `x`\n\n| a |b|\n|---|:-:|\n| 1 |   2 |\n\n[r]: https://x.org\n';

test('a marker tells where the caret is in the text', async () => {
  const note = await openNote(NOTE);
  const { doc } = note.view.state;
  for (const [words, place] of Object.entries({ one: 'one|\n', two: 'two|  `x`', 'two  x': '`x`|\n', b: '|b|' })) {
    note.select(words, 'after');
    const marked = note.handle.getBodyMarkdownWithCursorMarker('MARKER0');
    expect([marked.replace('MARKER0', ''), marked.replace('MARKER0', '|')]).toEqual([
      NOTE,
      expect.stringContaining(place),
    ]);
  }
  expect(() => note.handle.getBodyMarkdownWithCursorMarker('a-b')).toThrow('text_cursor_required');
  expect(note.view.state.doc).toBe(doc);
  note.close();
});
