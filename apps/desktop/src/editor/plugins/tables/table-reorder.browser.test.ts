import { type OpenNote, openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';

const TABLE = `| Item | Price | Twice | Sum |
| ---- | ----: | ----- | --- |
| cup | 3 | =B1*2 | =SUM(B1:B2) |
| Σ | | =SUM(C1:C3) | =SUM(B1:B3) |
| b | 20 | =B2*2 | |
| a | 100 | =B3*2 | |
`;

const rows = ({ view }: OpenNote) =>
  Array.from(view.dom.querySelectorAll('tr'), (row) => Array.from(row.cells, (cell) => cell.textContent).join('|'));

test('a sorted table gives the same results, and one undo brings everything back', async () => {
  const note = await openNote(`above\n\n${TABLE}`);
  const before = rows(note);
  const saved = note.text();
  note.select('20', 'before');
  expect(note.handle.reorderTable('sortDesc')).toBe(true);
  expect(rows(note)).toEqual([
    'Item|Price|Twice|Sum',
    'a|100|=B1*2200|',
    'Σ|123|=SUM(C1:C3)|=SUM(B1:B3)123',
    'b|20|=B2*240|',
    'cup|3|=B3*26|=SUM(B2:B3)23',
  ]);
  await note.type('!');
  expect(rows(note)[3]).toBe('b|20!|=B2*240|');
  note.handle.undo();
  note.handle.undo();
  expect(rows(note)).toEqual(before);
  expect(note.text()).toBe(saved);
  note.close();
});

test('rows, columns and the table itself move where nothing stands in their way', async () => {
  const note = await openNote(`above\n\n${TABLE}`);
  const possible = (words: string) => {
    note.select(words, 'after');
    const moves = ['rowUp', 'rowDown', 'colLeft', 'colRight', 'tableUp', 'tableDown'] as const;
    return moves.filter((move) => note.handle.canReorderTable(move)).join(' ');
  };
  expect(possible('Item')).toBe('tableUp');
  expect(possible('cup')).toBe('tableUp');
  expect(possible('20')).toBe('rowDown colRight tableUp');

  expect(note.handle.reorderTable('rowDown')).toBe(true);
  expect(note.handle.reorderTable('colRight')).toBe(true);
  expect(rows(note).slice(1)).toEqual([
    'cup|=C1*26|3|=SUM(C1, C3)23',
    'Σ|=SUM(B1:B3)|123|=SUM(C1:C3)123',
    'a|=C2*2200|100|',
    'b|=C3*240|20|',
  ]);
  await note.type('0');
  expect(rows(note).at(-1)).toBe('b|=C3*2400|200|');
  expect(note.text()).toMatch(/^above\n\n\| Item \| Twice +\| Price \| Sum +\|\n\| -+ \| -+ \| -+: \| -+ \|\n/);
  expect(note.handle.reorderTable('tableUp')).toBe(true);
  await note.type('0');
  expect(note.text()).toMatch(/^\| Item [^]*\| +2000 \|[^]*above\n+$/);
  note.close();
});

test('a table with merged cells, and one inside another block, stays where it is', async () => {
  const note = await openNote('x\n\n> | a |\n> | - |\n> | 2 |\n> | 1 |\n');
  note.select('2');
  expect(note.handle.reorderTable('tableUp')).toBe(false);
  expect(note.handle.reorderTable('sortAsc')).toBe(true);
  note.select('x');
  note.handle.insertHtmlAtCursor(
    '<table><tr><th>h</th><th>i</th></tr><tr><td colspan="2">m</td></tr><tr><td>k</td><td>l</td></tr></table>',
  );
  note.select('k');
  for (const reorder of ['sortDesc', 'rowUp', 'colRight', 'tableDown'] as const) {
    expect(note.handle.canReorderTable(reorder)).toBe(false);
    expect(note.handle.reorderTable(reorder)).toBe(false);
  }
  note.close();
});

test('cells follow the alignment of their header', async () => {
  const note = await openNote(TABLE);
  const alignments = () => Array.from(note.view.dom.querySelectorAll('tr'), (row) => row.cells[2]?.style.textAlign);
  note.select('Twice');
  note.handle.setTableAlign('right');
  note.handle.addTableRow(true);
  expect(new Set(alignments())).toEqual(new Set(['right']));
  expect(note.text()).toMatch(/^.*\n\| -+ \| -+: \| -+: \| -+ \|\n/);
  note.close();
});
