/*
 * Types one line of delimiters and compares the Markdown: pairs close around words become formats,
 * and the other signs stay text.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';

test('delimiters make a format where they stand close at its words', async () => {
  const note = await openNote('x\n');
  note.select('x', 'after');
  await note.type(' *a b* **c** __d__ ~~e~~ 5 * 3 * 2 ** 4 ** ~5 or ~6 2*3*4 end');
  expect(note.text()).toBe('x *a b* **c** __d__ ~~e~~ 5 * 3 * 2 \\*\\* 4 \\*\\* \\~5 or \\~6 2\\*3\\*4 end\n');
  note.close();
});
