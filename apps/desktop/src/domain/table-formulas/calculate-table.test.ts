/*
 * Runs small tables written as text through calculateTable and compares what each cell would show,
 * or its role, with what is expected. Rows are split at "|" and trimmed, so an empty place between
 * bars is a blank cell. The last test compares two tables instead, to see when an edit leaves the
 * results alone.
 */
import { expect, test } from 'vitest';
import { calculatesAlike, calculateTable } from './calculate-table';

/** One line for each row, with "|" between the cells. */
const calculate = (...lines: string[]) =>
  calculateTable(lines.map((line) => line.split('|').map((text) => text.trim())));
const shown = (...lines: string[]) => calculate(...lines).map((cells) => cells.map(({ result }) => result).join('|'));

test('computed columns and totals take the currency of what they are made of', () => {
  // A row of totals adds the data rows below it as well: 1,50 + 12 + 1 is 14,50, and 3 + 24 + 2 is
  // 29.
  expect(shown('Item | Price | fx Total = price * 2', 'Pen | $1,50 |', 'Book | $12 |', 'Σ | |', 'Bag | 1 |')).toEqual([
    '||',
    '||$3',
    '||$24',
    '|$14,50|$29',
    '||$2',
  ]);
  // The euro stands in a column that the formula doesn't read, so the sum stays a plain number.
  expect(shown('a | Rate | fx Sum = rate * 2', '€5 | 3 |', 'Σ ||')).toEqual(['||', '||6', '|3|6']);
  expect(shown('Item | Price', 'Pen | €2', 'Σ |')).toEqual(['|', '|', '|€2']);
  // The "$" belongs to the cell's address here and must not turn the column into a currency.
  expect(shown('Item | n | Twice', 'Pen | 2 | =$B1*2', 'Σ ||')).toEqual(['||', '||4', '|2|4']);
});

test('totals add what is shown, and a formula in their row stands for itself', () => {
  // Addresses count from the row below the header. The second total, 2.469.134 + 2, leaves out the
  // MAX above it, because rows of totals add no data.
  expect(shown('Item | n | Twice', 'a | 1.234.567 | =B1*2', 'b | 1 | =B2*2', 'Σ | | =MAX(B)', 'Σ ||')).toEqual([
    '||',
    '||2.469.134',
    '||2',
    '|1.234.568|1.234.567',
    '|1.234.568|2.469.136',
  ]);
});

test('formulas that wait for each other have no result', () => {
  // A1 and B1 need each other, A2 needs itself, SUM(B) includes its own cell, and c reads its own
  // column.
  expect(shown('a | b | fx c = c + 1', '=B1 | =A1 |', '=A2 | =SUM(B) |')).toEqual(['||', '||', '||']);
});

test('cells are marked as what they hold, in a table with formulas only', () => {
  const lines = [
    'Item | Day | Price | fx Note | fx Total = price',
    'Pen | 5/3/24 | 2 | x |',
    'Bag | | | =1 |',
    'Σ ||||',
  ];
  expect(calculate(...lines).map((cells) => cells.map(({ role }) => role))).toEqual([
    ['text', 'text', 'text', 'fxHeader', 'fxHeader'],
    ['text', 'date', 'number', 'text', 'computed'],
    ['text', 'text', 'text', 'formula', 'computed'],
    ['totalLabel', 'text', 'total', 'text', 'total'],
  ]);
  expect(calculate('Item | Price', 'Pen | 2')).toEqual([]);
  // A header without a body has nothing to calculate, even when it holds a formula.
  expect(calculate('fx Total = 1')).toEqual([]);
  expect(calculateTable([])).toEqual([]);
});

test.each([
  ['two boxes', 'two big boxes', true],
  ['12 kg', '12 kilos', true],
  ['', 'x', false],
  ['12 kg', '120 kg', false],
  ['5/3/24', '5/3/24!', false],
  ['12', '€12', false],
  ['=B1', '=B2', false],
  ['total', 'Σ total', false],
])('results after "%s" became "%s" are the same: %s', (before, after, expected) => {
  const table = (text: string) => [['Item'], [text]];
  expect(calculatesAlike(table(before), table(after))).toBe(expected);
  // In the header any change counts, as formulas find columns by these names.
  expect(calculatesAlike([[before]], [[after]])).toBe(false);
});
