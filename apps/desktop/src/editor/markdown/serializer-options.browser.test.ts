/*
 * Selects, types and presses keys in an opened note, then checks the Markdown it gives. The first
 * two tables compare that text exactly; the last one reopens the note and looks at the heading
 * shown, however its signs were escaped.
 */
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

// A lone backslash holds the emptied line open between two others. At the paragraph's end nothing
// needs holding, so "one\nx" leaves just "one".
test.each([
  ['one  \ntwo', 'one', 'Shift+Enter', 'one  \n\\\ntwo'],
  ['one\ntwo', 'one', 'Shift+Enter', 'one\\\n\\\ntwo'],
  ['one\nx\ntwo', 'x', 'Backspace', 'one\n\\\ntwo'],
  ['one\nx', 'x', 'Backspace', 'one'],
])('an empty line within a paragraph doesn’t end it: %j, %s, %s', async (before, words, key, after) => {
  const note = await openNote(`${before}\n`);
  note.select(words, 'after');
  await note.press(key);
  expect(note.text()).toBe(`${after}\n`);
  note.close();
});

test.each(['Invoice #', 'Invoice # ', 'Invoice ##  '])('a heading keeps the signs at its end: "%s"', async (typed) => {
  const note = await openNote('# a\n');
  note.select('a', 'after');
  await note.type(` ${typed}`);
  const reopened = await note.reopen();
  expect(reopened.view.dom.querySelector('h1')?.innerText.trim()).toBe(`a ${typed.trim()}`);
  reopened.close();
});
