import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import type { EditorHandle } from './editor-handle';

type Command = (handle: EditorHandle) => void;

const bullets: Command = (handle) => handle.toggleBlock('bulletList');
const numbers: Command = (handle) => handle.toggleBlock('orderedList');
const tasks: Command = (handle) => handle.toggleBlock('taskList');
const FOUR = '- a\n- b\n- c\n- d\n';

test.each<[string, string, [string, string], Command, string]>([
  ['bullets for text and heading', '# a\n\nb\n', ['a', 'b'], bullets, '* a\n* b\n'],
  ['an item out of a numbered list', '5. a\n6. b\n7. c\n8. d\n', ['b', 'b'], numbers, '5. a\n\nb\n\n7. c\n8. d\n'],
  ['numbers in the middle of bullets', FOUR, ['b', 'c'], numbers, '- a\n\n1. b\n2. c\n\n- d\n'],
  ['boxes for some bullets', FOUR, ['b', 'c'], tasks, '- a\n- [ ] b\n- [ ] c\n- d\n'],
  ['bullets for a task', '- [x] a\n- [ ] b\n', ['a', 'a'], bullets, '- a\n- [ ] b\n'],
  ['tasks from numbers', '3. a\n4. b\n', ['a', 'b'], tasks, '* [ ] a\n* [ ] b\n'],
  ['out of a list in a list', '- a\n  - b\n  - c\n- d\n', ['b', 'b'], bullets, '- a\n  - c\n\nb\n\n- d\n'],
  ['all of it out', '- a\n  - b\n- c\n', ['a', 'c'], bullets, 'a\n\nb\n\nc\n'],
  ['a list and what follows it', '- a\n- b\n\nc\n', ['b', 'c'], numbers, '- a\n\n1. b\n2. c\n'],
])('%s', async (_name, text, [first, last], command, expected) => {
  const note = await openNote(text);
  note.selectThrough(first, last);
  command(note.handle);
  expect(note.text()).toBe(expected);
  expect(note.handle.getSelectedText().replace(/\s+/g, '')).toMatch(new RegExp(`^${first}.*${last}$|^${first}$`));
  note.handle.undo();
  expect(note.text()).toBe(text);
  note.close();
});

test('a quote around the whole note leaves the line below it to write on', async () => {
  const note = await openNote('- a\n');
  note.select('a', 'after');
  await note.type('b');
  await note.press('Control+a');
  note.handle.toggleBlock('blockquote');
  expect(note.text()).toBe('> - ab\n');
  note.close();
});

test.each([
  ['bulletList', '* a\n* b\n'],
  ['taskList', '* [ ] a\n* [ ] b\n'],
  ['blockquote', '> a\n>\n> b\n'],
] as const)(
  '%s for the whole note, and out of it again: the line below it stays one to write on',
  async (block, expected) => {
    const note = await openNote('a\n\nb\n');
    note.select('a', 'before');
    await note.press('Control+a');
    note.handle.toggleBlock(block);
    expect(note.text()).toBe(expected);
    note.handle.toggleBlock(block);
    expect(note.text().trimEnd()).toBe('a\n\nb');
    note.close();
  },
);
