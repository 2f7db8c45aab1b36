import { openNote } from '@dev/testing/editor';
import { CellSelection } from '@milkdown/kit/prose/tables';
import { expect, test } from 'vitest';
import type { EditorHandle } from './editor-handle';

const TEXT = 'one\n\ntwo\n';

test.each<[string, (handle: EditorHandle) => void, string, ((handle: EditorHandle) => void)?]>([
  ['bold', (handle) => handle.toggle('bold'), '**one**\n\n**two**\n'],
  ['italic', (handle) => handle.toggle('italic'), '*one*\n\n*two*\n'],
  ['code', (handle) => handle.toggle('code'), '`one`\n\n`two`\n'],
  ['strike', (handle) => handle.toggle('strike'), '~~one~~\n\n~~two~~\n'],
  ['underline', (handle) => handle.toggle('underline'), '<u>one</u>\n\n<u>two</u>\n'],
  ['superscript', (handle) => handle.toggle('superscript'), '<sup>one</sup>\n\n<sup>two</sup>\n'],
  ['a link', (handle) => handle.toggleLink('b'), '[one](b)\n\n[two](b)\n', (handle) => handle.toggleLink()],
  [
    'a colour',
    (handle) => handle.setTextColor('red'),
    '<span style="color:red">one</span>\n\n<span style="color:red">two</span>\n',
    (handle) => handle.setTextColor(null),
  ],
])('%s over two paragraphs, and back', async (_name, format, expected, takeAway = format) => {
  const note = await openNote(TEXT);
  note.handle.selectAll();
  format(note.handle);
  expect(note.text()).toBe(expected);
  takeAway(note.handle);
  expect(note.text()).toBe(TEXT);
  note.close();
});

test('a format over all blocks is one undo, which gives each text back the format that it had', async () => {
  const text = '<span style="color:red">a</span> b\n\n- __c__ <sub>d</sub>\n\n```\ncode\n```\n';
  const note = await openNote(text);
  note.handle.selectAll();
  note.handle.setTextColor('blue');
  note.handle.toggle('superscript');
  const formatted = note.text();
  const colour = '<sup><span style="color:blue">';
  expect(formatted).toBe(`${colour}a b</span></sup>\n\n- ${colour}__c__ d</span></sup>\n\n\`\`\`\ncode\n\`\`\`\n`);
  note.handle.undo();
  note.handle.undo();
  expect(note.text()).toBe(text);
  note.handle.redo();
  note.handle.redo();
  expect(note.text()).toBe(formatted);
  note.close();
});

test('a format at the caret holds for all that is typed next, also on a phone keyboard', async () => {
  const note = await openNote('a\n');
  note.select('a', 'after');
  await note.type(' ');
  note.handle.toggle('bold');
  await note.type('bc');
  note.handle.toggle('bold');
  note.handle.setTextColor('red');
  await note.compose('d', 'de', 'def');
  note.handle.setTextColor(null);
  await note.type(' g');
  expect(note.text()).toBe('a **bc**<span style="color:red">def</span> g\n');
  note.close();
});

test('the case goes round, over formats inside a word, and leaves links to notes alone', async () => {
  const note = await openNote("t**wo** don't [[My note]] émile's\n");
  note.handle.selectAll();
  const seen = [1, 2, 3].map(() => {
    note.handle.transformCase();
    return note.text();
  });
  expect(seen).toEqual([
    "T**wo** Don't [[My note]] Émile's\n",
    "T**WO** DON'T [[My note]] ÉMILE'S\n",
    "t**wo** don't [[My note]] émile's\n",
  ]);
  note.handle.undo();
  expect(note.text()).toBe(seen[1]);
  note.close();
});

test('selected cells are formatted, read and emptied one by one', async () => {
  const note = await openNote('| a | b |\n| - | - |\n| one | two |\n');
  const cells = note.view.dom.querySelectorAll('td');
  const [first = 0, last = 0] = [...cells].map((cell) => note.view.posAtDOM(cell, 0) - 1);
  const { doc, tr } = note.view.state;
  note.view.dispatch(tr.setSelection(CellSelection.create(doc, first, last)));
  note.handle.setHighlight('red');
  expect(note.text()).toContain('| <mark style="background-color:red">one</mark> |');
  expect(note.text()).toContain('| <mark style="background-color:red">two</mark> |');
  expect(note.handle.getSelectedText()).toBe('one two');
  note.handle.deleteSelection();
  expect(note.text()).toBe('| a | b |\n| - | - |\n|   |   |\n');
  note.close();
});
