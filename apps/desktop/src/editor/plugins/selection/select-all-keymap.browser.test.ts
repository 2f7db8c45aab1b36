/*
 * Clicks the third paragraph and presses Control+Home at once; what is typed next must land before
 * the first word of the note.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';

test('the start of the note is one key away right after the first click', async () => {
  const note = await openNote('one\n\ntwo\n\nthree\n');
  await userEvent.click(note.view.dom.querySelectorAll('p')[2] ?? note.view.dom);
  await note.press('Control+Home');
  await note.type('at ');
  expect(note.text()).toBe('at one\n\ntwo\n\nthree\n');
  note.close();
});
