/*
 * Checks how formulas are rewritten when rows or columns change places, first by their text and
 * then by their result. The second test evaluates the moved formula on the moved data and expects
 * the old value.
 */
import { expect, test } from 'vitest';
import { evaluateCellFormula } from './cell-formula';
import { createFormulaGrid } from './formula-grid';
import { moveReferences } from './move-references';

/** Columns A to D and data rows 1 to 4; the lists say where each of them goes. */
const move = (formula: string, { columns = [0, 1, 2, 3], rows = [1, 2, 3, 4] }) =>
  moveReferences(formula, {
    column: (index) => columns[index] ?? index,
    row: (number) => rows[number - 1] ?? number,
    columnCount: columns.length,
    rowCount: rows.length,
    isColumnName: (key) => key === 'qty' || key === 'b',
  });

test('references go with their cells', () => {
  const lastFirst = { rows: [3, 2, 1, 4] };
  // `lastFirst` swaps rows 1 and 3. C2:C covers rows 2 to 4, which go to 2, 1 and 4; sorted, they
  // form the runs 1 to 2 and 4, hence "C1:C2, C4".
  const cases: [formula: string, moved: string, how: { columns?: number[]; rows?: number[] }][] = [
    ['=B1*2 + b3 - B9', '=B3*2 + b1 - B9', lastFirst],
    ['=SUM(B1:B2)', '=SUM(B2:B3)', lastFirst],
    ['=SUM(B1:B3) + SUM(B:B) + SUM(C2:C)', '=SUM(B1:B3) + SUM(B:B) + SUM(C1:C2, C4)', lastFirst],
    ['=SUM(B1:B99)', '=SUM(B1:B99)', lastFirst],
    ['=SUM(B3:B99)', '=SUM(B1, B4:B99)', lastFirst],
    ['=SUM(C) + SUM(b) + C1 + SUM([C]) + qty*2', '=SUM(D) + SUM(b) + D1 + SUM([C]) + qty*2', { columns: [0, 1, 3, 2] }],
    ['=$B$1 + $B1 + B$1', '=$C$1 + $C1 + C$1', { columns: [0, 2, 1, 3] }],
    ['=SUM(A1:B2) + MAX1 + SUM (1)', '=SUM(A1:A2, C1:C2) + MAX1 + SUM (1)', { columns: [0, 2, 1, 3] }],
  ];
  expect(cases.map(([formula, , how]) => move(formula, how))).toEqual(cases.map(([, moved]) => moved));
});

test('a range gives the same result after any sort', () => {
  // Each value fills another decimal digit, so different sets of cells can't have the same sum.
  const values = [1, 20, 300, 4000];
  const grid = (column: readonly number[]) =>
    createFormulaGrid(
      ['x'],
      column.map((value) => [String(value)]),
    );
  for (const rows of [
    [2, 4, 1, 3],
    [4, 3, 2, 1],
    [1, 3, 4, 2],
  ]) {
    // `rows` tells where each old row goes, so this looks up the reverse: [2, 4, 1, 3] gives 300,
    // 1, 4000, 20.
    const sorted = values.map((_, index) => values[rows.indexOf(index + 1)] ?? 0);
    for (const formula of ['=SUM(A1:A2)', '=SUM(A2:A4)', '=SUM(A3:A)', '=SUM(A4:A1)']) {
      expect(evaluateCellFormula(move(formula, { rows }), grid(sorted))).toBe(
        evaluateCellFormula(formula, grid(values)),
      );
    }
  }
});
