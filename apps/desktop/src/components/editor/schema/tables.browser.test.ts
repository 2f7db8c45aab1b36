/*
 * Types a letter into a header-only table and checks that the note's Markdown still has no body
 * row.
 */
import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test('a table that is only a header gets no row by being edited', async () => {
  const note = await openNote('| Name |\n| ---- |\n\nend\n');
  note.select('Name', 'after');
  await note.type('s');
  expect(note.text()).toBe('| Names |\n| ----- |\n\nend\n');
  note.close();
});
