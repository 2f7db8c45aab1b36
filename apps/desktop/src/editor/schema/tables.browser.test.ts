import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

test('a table that is only a header gets no row by being edited', async () => {
  const note = await openNote('| Name |\n| ---- |\n\nend\n');
  note.select('Name', 'after');
  await note.type('s');
  expect(note.text()).toBe('| Names |\n| ----- |\n\nend\n');
  note.close();
});

test('a selection that ends in a header and is written over leaves the header its cells', async () => {
  const note = await openNote('above\n\n| Item | Price |\n| ---- | ----- |\n| a | 1 |\n');
  note.selectThrough('above', 'Price');
  await note.type('x');
  const table = note.view.state.doc.children.find(({ type }) => type.name === 'table');
  expect(table?.children.map((row) => row.childCount)).toEqual([2, 2]);
  note.close();
});
