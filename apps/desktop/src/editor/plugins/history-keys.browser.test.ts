/*
 * Types one character, then presses undo twice and redo four times: the second undo and the last
 * three redos find nothing left, so the text must stay unchanged.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

test('a key with nothing left to undo or redo does nothing', async () => {
  const note = await openNote('one\n');
  note.select('one', 'after');
  await note.type('!');
  const texts: string[] = [];
  for (const key of ['Control+z', 'Control+z', 'Control+Shift+z', 'Control+Shift+z', 'Control+Shift+Z', 'Control+y']) {
    await note.press(key);
    texts.push(note.text());
  }
  expect(texts).toEqual(['one\n', 'one\n', 'one!\n', 'one!\n', 'one!\n', 'one!\n']);
  note.close();
});
