/*
 * Edits tables in a live editor and compares the Markdown that comes back, or the rows of the
 * document. Each test opens a note, selects a place by its words, edits there and reads the
 * result. Together they check that cells keep their columns.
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

const lines = (...rows: string[]) => `${rows.join('\n')}\n`;

// The furthest filled cell or the header's columns set the width, whichever is more: the row of a
// and b widens a header of one column to two, while the empty cells behind Tue add nothing.
test.each([
  [
    'two short rows',
    lines('| Day    | Food  | n |', '| ------ | ----- | - |', '| Monday | bread | 2 |', '| Tue |', '| Fri |'),
    lines(
      '| Day       | Food  | n |',
      '| --------- | ----- | - |',
      '| Monday    | bread | 2 |',
      '| Tues<br>! |       |   |',
      '| Fri       |       |   |',
    ),
  ],
  [
    'a short header',
    lines('| Tue |', '| - |', '| a | b |'),
    lines('| Tues<br>! |   |', '| --------- | - |', '| a         | b |'),
  ],
  [
    'empty cells beyond the header',
    lines('| a    |', '| ---- |', '| Tue |  |  |', '|'),
    lines('| a         |', '| --------- |', '| Tues<br>! |', '|           |'),
  ],
  [
    'a quoted table',
    lines('> | a    | b |', '> | ---- | - |', '> | Tue |', '> | c |'),
    lines('> | a         | b |', '> | --------- | - |', '> | Tues<br>! |   |', '> | c         |   |'),
  ],
])('neither a letter nor a line in a table moves a cell into another column: %s', async (_name, text, expected) => {
  const note = await openNote(text);
  expect(note.text()).toBe(text);
  note.select('Tue', 'after');
  await note.type('s');
  // A letter alone leaves short rows and padding as written; the line break after it has the table
  // laid out anew.
  expect(note.text()).toBe(text.replace('Tue', 'Tues'));
  await note.press('Enter');
  await note.type('!');
  expect(note.text()).toBe(expected);
  note.close();
});

test('merged cells, which Markdown lacks, leave the others in their columns', async () => {
  const note = await openNote('x\n');
  note.select('x', 'after');
  const row = '<tr><td rowspan="2">a</td><td colspan="2">b</td><td>c</td></tr><tr><td>d</td><td>e</td><td>f</td></tr>';
  note.handle.insertHtmlAtCursor(`<table>${row}</table>`);
  // Without spaces and dashes only the cells count: b spans two columns and a two rows, so one
  // empty cell follows b and one precedes d.
  expect(note.text().replace(/ +|:?-+/g, '')).toBe('x\n\n|a|b||c|\n|||||\n||d|e|f|\n');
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
