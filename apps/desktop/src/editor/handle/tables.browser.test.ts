import { openNote } from '@dev/testing/editor';
import { CellSelection } from '@milkdown/kit/prose/tables';
import { expect, test } from 'vitest';
import type { EditorHandle } from './editor-handle';

const TABLE = `| n | Price |
| - | ----: |
| a | 1,5 |
| b | 12 apples |
| c | =B1 |
| d | 5/3/24 |
| Σ | 3 |
`;

/** The cells of every table in the note, row by row. */
const cells = ({ view }: EditorHandle) => {
  const rows: string[] = [];
  view.state.doc.descendants((node) => {
    if (node.type.spec['tableRole'] === 'row') rows.push(node.children.map((cell) => cell.textContent).join('|'));
  });
  return rows;
};

const selectCells = ({ view }: EditorHandle, from: string, to: string) => {
  const positions = [from, to].map((words) => {
    let found = -1;
    view.state.doc.descendants((node, position) => {
      if (/^table_(cell|header)$/.test(node.type.name) && node.textContent === words) found = position;
    });
    return found;
  });
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, positions[0] ?? 0, positions[1])));
};

test('tables are made, grow and shrink, and keep their header and a row', async () => {
  const note = await openNote('one\n');
  const { handle } = note;
  note.select('one', 'after');
  handle.insertTable(2, 2);
  await note.type('A');
  await note.press('Tab');
  await note.type('B');
  expect(cells(handle)).toEqual(['A|B', '|']);

  handle.addTableRow(false);
  handle.addTableColumn(false);
  expect(cells(handle)).toEqual(['A||B', '||', '||']);
  note.select('B');
  handle.deleteTableRow();
  handle.deleteTableColumn();
  expect(cells(handle)).toEqual(['A|', '|', '|']);
  note.select('A');
  handle.insertTable(Number.NaN, 0);
  expect(cells(handle)).toEqual(['A|', '|', '|', '', '', '']);
  handle.deleteTableColumn();
  expect([cells(handle), handle.isInTable()]).toEqual([['A|', '|', '|'], false]);

  note.select('A');
  await note.press('Tab');
  await note.press('Tab');
  handle.deleteTableRow();
  handle.deleteTableRow();
  expect(cells(handle)).toEqual([]);
  note.close();
});

test('a header without rows can get a column', async () => {
  const note = await openNote('| a |\n| - |\n');
  note.select('a');
  note.handle.addTableColumn(true);
  note.select('a');
  note.handle.addTableColumn(false);
  expect(cells(note.handle)).toEqual(['|a|']);
  note.close();
});

test('formats rewrite what is one number or one day, and leave words, formulas and totals', async () => {
  const note = await openNote(TABLE);
  const { handle } = note;
  const column = () => cells(handle).map((line) => line.split('|')[1]);
  note.select('12 apples', 'after');
  handle.formatTableCells({ type: 'currency', decimals: 2 });
  expect(column()).toEqual(['Price', '$1,50', '12 apples', '=B1', '5/3/24', '3']);
  handle.formatTableCells({ type: 'date', decimals: 0, pattern: 'ymd' });
  expect(column()).toEqual(['Price', '$1,50', '12 apples', '=B1', '2024-03-05', '3']);
  selectCells(handle, 'a', '12 apples');
  expect(handle.getSelectedCellRange()).toBe('A1:B2');
  handle.formatTableCells({ type: 'number', decimals: 0 });
  expect(column()[1]).toBe('2');
  note.close();
});

test('functions are written into the row of totals and into cells', async () => {
  const note = await openNote(TABLE.replace(/\| Σ.*\n/, ''));
  const { handle } = note;
  note.select('a');
  expect(handle.applyColumnFormula('SUM')).toBe(false);
  note.select('Price');
  expect(handle.applyColumnFormula('MAX')).toBe(true);
  expect(cells(handle).at(-1)).toBe('Σ|=MAX(B)');
  handle.insertTableSumRow();
  expect(cells(handle).at(-1)).toBe('d|5/3/24');

  note.select('12 apples', 'all');
  const position = handle.getActiveCellPos() ?? -1;
  handle.insertTableFormula();
  await note.type('B1');
  expect(cells(handle)[2]).toBe('b|=SUM(B1)');
  note.select('d');
  handle.applyCellFormula(position, 'AVG', 'B');
  handle.applyCellFormula(position + 1, 'AVG', 'B');
  expect(cells(handle)[2]).toBe('b|=AVG(B)');
  expect(handle.getActiveCellColumn()).toBe(1);
  note.close();
});

test('a column called like the letters of another one doesn’t get its total', async () => {
  const note = await openNote('| Who | A | B |\n| - | - | - |\n| Ann | 1 | 2 |\n');
  note.select('1');
  note.handle.applyColumnFormula('SUM');
  expect(note.view.dom.querySelector('.qv-sum-value')?.textContent).toBe('1');
  expect(cells(note.handle).at(-1)).toBe('Σ|=SUM([A])|');
  note.close();
});

test('the caret stays in the table when its row of totals is taken away', async () => {
  const note = await openNote('| a | b |\n| - | - |\n| 1 | 2 |\n\nend\n');
  note.select('2', 'after');
  note.handle.applyColumnFormula('SUM');
  note.handle.insertTableSumRow();
  await note.type('3');
  expect(note.text()).toBe('| a | b  |\n| - | -- |\n| 1 | 23 |\n\nend\n');
  note.close();
});
