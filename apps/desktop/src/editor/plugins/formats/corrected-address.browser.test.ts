/*
 * Misspelt addresses are put right key by key in an open note, and the Markdown must then show
 * text and target changed together. The cases take a bare address, one in angle brackets, one
 * without a scheme, a mail address and one in a table cell, while a link with words of its own
 * must keep its target.
 */
import { expect, test, vi } from 'vitest';
import { openNote } from '@dev/testing/editor';

test.each([
  ['See https://exmaple.org/a now\n', 'See https://example.org/a now\n'],
  ['See <https://exmaple.org/a_b_c> now\n', 'See <https://example.org/a_b_c> now\n'],
  ['See www.exmaple.org now\n', 'See www.example.org now\n'],
  ['Write to ana@exmaple.org now\n', 'Write to ana@example.org now\n'],
  ['[exmaple](https://exmaple.org) https://exmaple.org\n', '[example](https://exmaple.org) https://exmaple.org\n'],
  [
    '| a                   |\n| ------------------- |\n| https://exmaple.org |\n',
    '| a                   |\n| ------------------- |\n| https://example.org |\n',
  ],
])('%s', async (text, corrected) => {
  const note = await openNote(text);
  await vi.waitFor(() => expect(note.view.dom.querySelector('a')).not.toBeNull());
  note.select('exma', 'after');
  await note.press('Backspace');
  await note.press('Backspace');
  await note.type('am');
  expect(note.text()).toBe(corrected);
  // Three presses cover two deletions and the typing, so the new target has to go back along with
  // the letters.
  for (let count = 0; count < 3; count += 1) await note.press('Control+z');
  expect(note.text()).toBe(text);
  note.close();
});

test('a word that takes the place of an address names it, and half an address in another line keeps it', async () => {
  const note = await openNote('https://example.org\n\nhttps://example.com\n');
  note.select('https://example.org');
  await note.type('Us');
  note.select('https://exam', 'after');
  await note.press('Enter');
  await note.press('Backspace');
  expect(note.text()).toMatch(/\n\nhttps:\/\/example\.com\n$/);
  note.close();
});
