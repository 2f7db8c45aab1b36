/*
 * Compares tables of inputs with the results that cell formulas, column formulas, headers and
 * labels must give. Cell formulas all work on one shared grid that no test changes, while column
 * formulas take a map with the values of a single row. A formula that can't be worked out gives
 * null instead of throwing.
 */
import { expect, test } from 'vitest';
import { cellRangeLabel, columnIndexOfLetters, columnLetters } from './cell-addresses';
import { evaluateCellFormula } from './cell-formula';
import { columnKeyOfHeader, isSumLabel, parseFxHeader } from './cell-syntax';
import { evaluateFormula } from './column-formula';
import { createFormulaGrid } from './formula-grid';

/**
 * B3 is a formula and counts as empty, so column B holds 1.5 and 12, and column C holds 4, 2 and
 * 1. AVERAGE(B, C) is therefore 20.5 / 5 = 4.1.
 */
const grid = createFormulaGrid(
  ['item', 'price', 'qty', 'q1', 'us$'],
  [
    ['Pen', '1,50', '4', '', '7'],
    ['Book', '12', '2', '', ''],
    ['Bag', '=B1*2', '1', '', ''],
  ],
);

const results = (formulas: readonly string[]) => formulas.map((formula) => evaluateCellFormula(formula, grid));

test('a cell formula calculates with cells, columns and ranges', () => {
  // A comma between digits belongs to the number: SUM(1,2) is 1.2, but SUM(1;2) is 3. `us$` needs
  // its brackets, because a bare $ is read over.
  const cases: [formula: string, value: number][] = [
    ['=SUM(B)', 13.5],
    [' = sum(b1:B3) ', 13.5],
    ['=SUM(Price; C1)', 17.5],
    ['=SUM(C3:B1)', 20.5],
    ['=SUM(C2:C)', 3],
    ['=AVERAGE(B, C)', 4.1],
    ['=SUMA(B1;C2)', 3.5],
    ['=MAX(B1:C2) - min(C)', 11],
    ['=PRODUCTO(C, 2)', 16],
    ['=COUNT(B)', 2],
    ['=COUNT()', 0],
    ['=B1*C1', 6],
    ['=$B1', 1.5],
    ['=2*-3', -6],
    ['=-B1', -1.5],
    ['=10 - 4 - 3 × 2', 0],
    ['=(1 + 2) * SUM(SUM(C), 3 * 1)', 30],
    ['=SUM([us$])', 7],
    ['=SUM(1,2)', 1.2],
    ['=SUM(1;2)', 3],
    ['=10 % 4 * 2', 4],
  ];
  expect(cases.map(([formula]) => [formula, evaluateCellFormula(formula, grid)])).toEqual(cases);
});

test('whatever can’t be worked out has no value', () => {
  // In `B$1` the $ is dropped but still parts letter and digit, which leaves a name and a number
  // side by side. In `SUM(1, 2)` the first number takes the comma with it, so nothing separates
  // the two.
  const incomplete = [
    '=',
    '=1+',
    '=(1',
    '=1)',
    '=SUM(1',
    '=SUM(1;)',
    '=1 2',
    '=50%',
    '=[B',
    '=B$1',
    '=SUM(1, 2)',
    '=a"b',
  ];
  // Letters with digits are tried as an address first, so `Q1` means a cell far outside the grid,
  // not the column with the key `q1`.
  const missing = ['=B3', '=A1', '=B9', '=B0', '=B', '=Price*2', '=Q1', '=MIN()', '=SUM(9+A1)', '=SUM(Nothing)'];
  // The product of two numbers near 1e200 is beyond the largest double and becomes infinite.
  const endless = ['=B1/0', '=B1%0', `=${'9'.repeat(200)}*${'9'.repeat(200)}`];
  expect(results([...incomplete, ...missing, ...endless]).filter((value) => value !== null)).toEqual([]);
});

test('a formula reaches nothing but its table', () => {
  const names = ['constructor', '__proto__', 'toString', 'window', 'globalThis'];
  const formulas = names.flatMap((name) => [`=${name}`, `=${name}(1)`, `=[${name}]`, `=SUM(${name})`]);
  expect(results(formulas).filter((value) => value !== null)).toEqual([]);
  expect(names.map((name) => evaluateFormula(name, new Map()))).toEqual(names.map(() => null));
  expect(results(['=fetch("/")', '=B1.constructor', '=`1`', '=1;alert(1)'])).toEqual([null, null, null, null]);
});

test('a formula made to be slow or deep ends at once', () => {
  const many = 20_000;
  // The range is cut to the grid's five columns and three rows: 13.5 + 7 + 7 = 27.5.
  expect(results(['=SUM(A1:ZZZZZZZZ99999999999)'])).toEqual([27.5]);
  // An error from an overfull call stack would fail the test; deep nesting has to end in null.
  expect(results([`=${'('.repeat(many)}1`, `=${'-'.repeat(many)}1`, `=${'SUM('.repeat(many)}1`])).toEqual([
    null,
    null,
    null,
  ]);
  expect(results([`=1${'+1'.repeat(many)}`, `=SUM(1${';1'.repeat(many)})`])).toEqual([many + 1, many + 1]);
});

test('a column formula calculates with the values of its row', () => {
  const values = new Map([
    ['price', 1.5],
    ['qty', 4],
    ['unit cost', 2],
    ['año_2', 3],
    ['empty', null],
  ]);
  // Column formulas have no entry for `$` among their signs, so `price * $2` is refused as a
  // whole.
  const cases: [formula: string, value: number | null][] = [
    ['price * qty', 6],
    ['Price×QTY', 6],
    ['-price + 1', -0.5],
    ['price - -1', 2.5],
    ['(price + 1) * qty', 10],
    ['-(price + 1)', -2.5],
    ['[Unit Cost] * qty', 8],
    ['Año_2 ÷ 2', 1.5],
    ['qty % 3', 1],
    ['1,5 · 2', 3],
    ['+3', null],
    ['price / 0', null],
    ['price qty', null],
    ['price * 10%', null],
    ['price * $2', null],
    ['sum(price)', null],
    ['empty + 1', null],
    ['cost', null],
    ['', null],
  ];
  expect(cases.map(([formula]) => [formula, evaluateFormula(formula, values)])).toEqual(cases);
});

test('headers name columns, and some compute', () => {
  expect(parseFxHeader(' fx Total = price * qty ')).toEqual({ name: 'Total', expr: 'price * qty' });
  expect(parseFxHeader('FX margin')).toEqual({ name: 'margin', expr: '' });
  expect(parseFxHeader('fx a = b = c')).toEqual({ name: 'a', expr: 'b = c' });
  expect(['fxTotal', 'fx ', 'Total'].map(parseFxHeader)).toEqual([null, null, null]);
  expect([' Unit Cost ', 'fx Total = 1'].map(columnKeyOfHeader)).toEqual(['unit cost', 'total']);
  expect([' Σ total', '∑', 'S'].map(isSumLabel)).toEqual([true, true, false]);
});

test('columns have letters, and rectangles a label', () => {
  const cases: [index: number, letters: string][] = [
    [0, 'A'],
    [25, 'Z'],
    [26, 'AA'],
    [701, 'ZZ'],
    [702, 'AAA'],
    [-1, ''],
  ];
  expect(cases.map(([index]) => [index, columnLetters(index)])).toEqual(cases);
  expect(cases.map(([, letters]) => [columnIndexOfLetters(letters.toLowerCase()), letters])).toEqual(cases);
  expect(columnIndexOfLetters('A1')).toBe(-1);
  // `bottom` and `right` lie just outside the rectangle: rows 2 to 5, columns 1 to 3.
  expect(cellRangeLabel({ top: 2, bottom: 6, left: 1, right: 4 })).toBe('B2:D5');
  expect(cellRangeLabel({ top: 0, bottom: 1, left: 0, right: 1 })).toBe('A1');
});
