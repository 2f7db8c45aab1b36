import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test.each([
  ['word', 'word\\\nnext\n'],
  ['www.example.org', 'www.example.org  \nnext\n'],
  ['https://example.org', 'https://example.org  \nnext\n'],
])('a line break behind %j is no part of it', async (line, saved) => {
  const note = await openNote('x\n');
  note.select('x');
  await note.type(line);
  await note.press('Shift+Enter');
  await note.type('next');
  expect(note.text()).toBe(saved);
  note.close();
});

test('two line breaks in a row stay in their paragraph', async () => {
  const note = await openNote('one  \ntwo\n');
  note.select('two', 'before');
  note.view.dispatch(note.view.state.tr.insert(5, note.view.state.schema.node('hardbreak')));
  expect(note.text()).toBe('one  \n\\\ntwo\n');
  note.close();
});
