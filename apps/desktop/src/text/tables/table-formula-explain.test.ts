/*
 * Checks the explanation of a table's formulas with the real texts in English and Spanish. A
 * helper puts a formula into a copy of one shared table and explains that cell; the first test
 * looks at the words, the second at the issues.
 */
import { expect, test } from 'vitest';
import { t } from '@/foundation/i18n/translate';
import type { Translate } from '@/foundation/i18n/use-t';
import { explainCellFormula } from './table-formula-explain';

/**
 * Index 0 is the header, so A1 is the "1" below "Price". The last two columns have formulas in
 * their headers, and "Σ" marks the row of totals.
 */
const rows = [
  ['Price', 'Qty', 'Sum', 'fx Total = price * qty', 'fx Odd = total + cost * sum(qty)'],
  ['1', '2', '=SUM(A1:A3)', '', ''],
  ['3', 'x', '=C2 + 1', '', ''],
  ['5', '6', '=C1 + SUM(C)', '', ''],
  ['Σ', '', '=suma(B)', '', ''],
];

/**
 * `with` copies the row, so the shared table stays as it is for the next case.
 */
function explain(row: number, col: number, formula?: string, locale = 'en') {
  const translate: Translate = (key, params) => t(key, locale, params);
  const changed = rows.map((texts, at) => (at === row && formula ? texts.with(col, formula) : texts));
  return explainCellFormula({ rows: changed, row, col }, translate);
}

test('a formula is said in words, in both languages', () => {
  const said = (...place: Parameters<typeof explain>) => explain(...place)?.text;
  expect(said(1, 2)).toBe('Sum of cells A1 to A3 (Price)');
  expect(said(1, 2, '=-(A1 + 2) * MAX(qty, 3)')).toBe(
    'Minus (A1 (Price) plus 2) times largest value of column Qty and 3',
  );
  expect(said(1, 3)).toBe('In each row: Price times Qty');
  expect(said(4, 3)).toBe('Sum of column Total');
  expect(said(1, 2, undefined, 'es')).toBe('Suma de las celdas A1 a A3 (Price)');
  expect(said(4, 2, undefined, 'es')).toBe('Suma de la columna Qty');
  // In turn: a typed number, a header without a formula, the label of the totals, a row and a
  // column outside the table.
  expect([explain(1, 0), explain(0, 0), explain(4, 0), explain(9, 0), explain(1, 9)]).toEqual(Array(5).fill(null));
});

test('what is wrong with a formula is named', () => {
  const calculated = (ref: string) => `${ref} is calculated itself. A formula can only use what is typed.`;
  const unreadable = 'This formula can’t be read. Check its signs and brackets.';
  const noResult = 'This formula gives no result. Something is missing, a cell holds no number, or it divides by zero.';
  // Each formula stands in C2. `=C2` names its own cell and is an issue, but `SUM(C)` passes over
  // it and reports C1 and C3. C1 is found twice in the third case and named once.
  const cases: [formula: string, issues: string[]][] = [
    ['=SUM(A)', []],
    ['=C2', [calculated('C2')]],
    ['=C1 + SUM(C)', [calculated('C1'), calculated('C3')]],
    ['=SUM(D)', [calculated('Total')]],
    ['=SUM(A1', [unreadable]],
    ['=A1 & "x"', [unreadable]],
    ['=A1 +', [noResult]],
    ['=A1/0', [noResult]],
    ['=B2', [noResult]],
    ['=B9 + B9', ['B9 is outside the table.']],
    ['=Cost', ['There is no column “Cost”.']],
    ['=constructor(1)', ['There is no function “constructor” here.']],
  ];
  expect(cases.map(([formula]) => [formula, explain(2, 2, formula)?.issues])).toEqual(cases);
  expect(explain(2, 2, '=SUM(A1')?.text).toBeNull();
  expect(explain(2, 2, '=C2', 'es')?.issues).toEqual([
    'C2 también se calcula. Una fórmula solo puede usar lo que está escrito.',
  ]);

  // Quantity in this row is "x", so the product has no result.
  expect(explain(2, 3)?.issues).toEqual([noResult]);
  expect(explain(0, 4)?.issues).toEqual([
    calculated('Total'),
    'There is no column “cost”.',
    'There is no function “sum” here.',
  ]);
  // The sign `$` can't be read, and the phrase for "in each row" isn't put around a missing text.
  expect(explain(0, 4, 'fx Odd = qty * $2')).toEqual({ text: null, issues: [unreadable] });
});
