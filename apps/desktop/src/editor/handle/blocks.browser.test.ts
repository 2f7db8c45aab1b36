import { openNote } from '@dev/testing/editor';
import { NodeSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import type { EditorHandle } from './editor-handle';

/** The caret stands before the word "here". */
test.each<[string, string, (handle: EditorHandle) => void, string]>([
  ['a heading', 'here\n', (handle) => handle.toggleBlock('heading', { level: 3 }), '### here\n'],
  ['a heading again', '### here\n', (handle) => handle.toggleBlock('heading', { level: 3 }), 'here\n'],
  ['a paragraph in a list', '- a\n- here\n', (handle) => handle.toggleBlock('paragraph'), '- a\n\nhere\n'],
  ['a quote', 'here\n', (handle) => handle.toggleBlock('blockquote'), '> here\n'],
  ['a list out of its quote', '> a\n>\n> - here\n', (handle) => handle.toggleBlock('blockquote'), '> a\n\n- here\n'],
  ['code', 'here\\\nthere\n', (handle) => handle.toggleBlock('codeBlock'), '```\nhere\nthere\n```\n'],
  ['code no more', '```\nhere\nthere\n```\n', (handle) => handle.toggleBlock('codeBlock'), 'here\\\nthere\n'],
  ['an item below the one above', '- a\n- here\n', (handle) => handle.indent('in'), '- a\n  - here\n'],
  ['numbers that go on', '3. a\n4. b\n\ntext\n\n1. here\n', (handle) => handle.setOrderedListStart('continue'), ''],
  ['numbers from the start', '3. here\n', (handle) => handle.setOrderedListStart('restart'), '1. here\n'],
  ['a divider at the end', 'here\n', (handle) => handle.setHorizontalRule(), '***\n\nhere\n'],
])('%s', async (_name, text, command, expected) => {
  const note = await openNote(text);
  note.select('here', 'before');
  command(note.handle);
  expect(note.text()).toBe(expected || text);
  note.handle.undo();
  expect(note.text()).toBe(text);
  note.close();
});

test('a centred paragraph stays centred as a heading, and can be indented no further than eight times', async () => {
  const note = await openNote('one\n');
  note.select('one');
  note.handle.setAlign('center');
  const centred = note.text();
  note.handle.toggleBlock('heading');
  note.handle.toggleBlock('heading');
  expect(note.text()).toBe(centred);
  expect(centred).toContain('center');
  for (let times = 0; times < 9; times += 1) note.handle.indent('in');
  const indented = note.text();
  note.handle.indent('in');
  expect(note.text()).toBe(indented);
  for (let times = 0; times < 9; times += 1) note.handle.indent('out');
  note.handle.setAlign('left');
  expect(note.text()).toBe('one\n');
  note.close();
});

test('files that are attached one after another, and a table, take the place of no other file or picture', async () => {
  const note = await openNote('one\n\n![p](data:,)\n\ntwo\n');
  const { handle, view } = note;
  const attach = (name: string) =>
    handle.insertAttachment({
      name,
      size: 1,
      mime: '',
      source: 'upload',
      url: `https://a.example/${name}`,
      storageId: null,
    });
  note.select('one', 'after');
  attach('a');
  note.select('one', 'after');
  attach('b');
  attach('c');
  const picture = view.state.doc.content.size - 7;
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, picture)));
  handle.insertTable(1, 1);
  const blocks = view.state.doc.children.map(
    ({ type, attrs, firstChild }) => attrs['name'] ?? firstChild?.type.name ?? type.name,
  );
  expect(blocks).toEqual(['text', 'b', 'a', 'c', 'image', 'table_header_row', 'text']);
  note.close();
});
