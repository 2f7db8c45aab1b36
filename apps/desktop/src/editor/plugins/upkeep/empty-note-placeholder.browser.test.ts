import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

const isEmpty = () => document.querySelector('.qv-note-editor')?.hasAttribute('data-empty');

test('an empty note shows its hint until something is in it', async () => {
  const note = await openNote('', { placeholder: 'Say "hello"' });
  const hint = () => getComputedStyle(note.view.dom.firstElementChild!, '::before').content;
  expect(hint()).toBe('"Say \\"hello\\""');
  note.view.focus();
  await note.press('Shift+Enter');
  expect(isEmpty()).toBe(true);
  await note.compose('w', 'word');
  expect(isEmpty()).toBe(false);
  expect(hint()).toBe('none');
  await note.press('Control+a');
  await note.press('Backspace');
  expect(isEmpty()).toBe(true);
  note.close();
});

test.each([
  ['---\n', false],
  ['|  |  |\n| - | - |\n|  |  |\n', false],
  ['[[A]]\n', false],
  ['# \n\n- \n', true],
])('a note of %j', async (text, empty) => {
  const note = await openNote(text);
  expect(isEmpty()).toBe(empty);
  note.close();
});
