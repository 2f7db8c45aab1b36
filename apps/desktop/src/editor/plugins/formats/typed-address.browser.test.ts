/*
 * Writes addresses by typing, composing and pasting, and checks that the links are there at once.
 * Opening the note again must give the same links, so the live editor and the reading of saved
 * text have to agree on where an address ends.
 */
import { expect, test } from 'vitest';
import { type OpenNote, openNote, pasteData } from '@dev/testing/editor';

/**
 * Takes the text first and the note later, because the table is built before a note is open.
 */
const type = (text: string) => (note: OpenNote) => note.type(text);

test.each<[string, (note: OpenNote) => unknown, string[]]>([
  ['a blank', type('see https://example.org/#a_b now'), ['https://example.org/#a_b']],
  ['the end of a sentence', type('(www.example.org). Or ana@example.org, too'), ['www.example.org', 'ana@example.org']],
  ['a new line', (note) => type('https://example.org')(note).then(() => note.press('Enter')), ['https://example.org']],
  ['a phone’s word', (note) => note.compose('https://', 'https://example.org '), ['https://example.org']],
  ['a paste', (note) => pasteData(note, { 'text/plain': 'www.example.org, say' }), ['www.example.org']],
  ['code', type('`https://example.org` now'), []],
])('an address is a link as soon as it is written, as after opening: %s', async (_name, write, expected) => {
  const note = await openNote('');
  note.view.focus();
  await write(note);
  const linksOf = ({ view }: OpenNote) => Array.from(view.dom.querySelectorAll('a'), (link) => link.textContent);
  expect(linksOf(note)).toEqual(expected);
  const reopened = await note.reopen();
  expect(linksOf(reopened)).toEqual(expected);
  reopened.close();
});

test('an address that goes on behind its blank leads where it says, and undo leaves nothing of it', async () => {
  const note = await openNote('Go\n');
  note.select('Go', 'after');
  await note.type(' https://example.org ');
  // Without the blank, `/a` goes on with the address. The next blank closes the longer one, and
  // the link has to follow it.
  await note.press('Backspace');
  await note.type('/a now');
  expect(note.view.dom.querySelector('a')?.href).toBe('https://example.org/a');
  expect(note.text()).toBe('Go https://example.org/a now\n');
  // One undo takes back the typing and the links made on the way.
  await note.press('Control+z');
  expect(note.text()).toBe('Go\n');
  note.close();
});
