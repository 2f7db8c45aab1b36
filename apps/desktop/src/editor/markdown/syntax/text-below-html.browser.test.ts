/*
 * Presses keys in an open note and compares its whole text, so that a paragraph and the HTML
 * beside it can't quietly change into each other.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test.each([
  ['A\n\n<div>x</div>\n\ntext *b*', 'A\n\n<div>x</div>\n\ntext *b*'],
  ['- <div>x</div>\n\n  text', '- <div>x</div>\n\n  text'],
  ['<?x?>\n\ntext', '<?x?>\n\ntext'],
  ['<kbd>\n\ntext', '<kbd>text'],
])('text that is joined to the HTML above it stays text: %j', async (before, after) => {
  const note = await openNote(`${before}\n`);
  note.select('text', 'before');
  // Joins the text to the block above. Only `<kbd>` is inline in Markdown, so there the text may
  // follow it directly.
  await note.press('Backspace');
  expect(note.text()).toBe(`${after}\n`);
  note.close();
});

test('a whole note can become bold, and its HTML stays HTML', async () => {
  const note = await openNote('words\n\n<p align="center">\n  x\n</p>\n');
  note.selectThrough('words', '\ufffc');
  await note.press('Control+b');
  expect(note.text()).toBe('**words**\n\n<p align="center">\n  x\n</p>\n');
  note.close();
});
