/*
 * Turns a selection into code with the keyboard and checks that line breaks, pictures and HTML
 * tags inside it stay in the note's text.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test.each([
  ['one\ntwo', '`one`\n`two`'],
  ['one ![i](u.png) two', '`one`\n\n![i](u.png)\n\n`two`'],
  ['one <kbd>x</kbd> two', '`one `<kbd>`x`</kbd>` two`'],
])('what is no text outlives the code around it: %j', async (before, after) => {
  const note = await openNote(`${before}\n`);
  note.selectThrough('one', 'two');
  await note.press('Control+e');
  expect(note.text()).toBe(`${after}\n`);
  note.close();
});
