/** Formulas of single cells, as in a spreadsheet: "=SUM(B1:B3) * 2". */
import { FORMULA_FUNCTIONS, aggregateValues } from './aggregates';
import { formulaIn } from './cell-syntax';
import { type ExpressionReader, evaluateExpression, readExpression, skipToken } from './expression';
import { type FormulaGrid, blockBetween, resolveReference } from './formula-grid';
import { type FormulaToken, tokenizeFormula } from './tokens';

/**
 * Null when the text can't be split into tokens, and also when the expression has no value.
 */
export function evaluateCellFormula(text: string, grid: FormulaGrid): number | null {
  const tokens = tokenizeFormula(formulaIn(text));
  return tokens && evaluateCellTokens(tokens, grid);
}

export function evaluateCellTokens(tokens: readonly FormulaToken[], grid: FormulaGrid): number | null {
  return evaluateExpression(tokens, {
    signs: ['+', '-'],
    // An opening bracket after a name makes it a call. skipToken has then stepped over the
    // bracket, so callValue begins at the first argument.
    valueOf: (name, reader) => (skipToken(reader, 'open') ? callValue(name, reader, grid) : cellValue(name, grid)),
  });
}

/**
 * Outside a function one number is needed: a whole column, an unknown name or a cell without a
 * value gives NaN, which leaves the whole formula without a result.
 */
function cellValue(name: string, grid: FormulaGrid): number {
  const found = resolveReference(name, grid);
  if (!found || found.row === null) return Number.NaN;
  return grid.cell(found.column, found.row) ?? Number.NaN;
}

function callValue(name: string, reader: ExpressionReader, grid: FormulaGrid): number {
  const kind = FORMULA_FUNCTIONS.get(name.toLowerCase());
  const values = kind && readArguments(reader, grid);
  // An unknown function, a broken argument and an aggregate of nothing all end as NaN; a count of
  // 0 is kept, since ?? replaces only null and undefined.
  return (values && aggregateValues(kind, values)) ?? Number.NaN;
}

function readArguments(reader: ExpressionReader, grid: FormulaGrid): readonly number[] | null {
  if (skipToken(reader, 'close')) return [];
  const lists: (readonly number[])[] = [];
  do {
    const values = readArgument(reader, grid);
    if (!values) return null;
    lists.push(values);
  } while (skipToken(reader, 'comma'));
  // Anything left before the bracket fails the call: in "SUM(B1:B3*2)" the expression stops at the
  // colon.
  if (!skipToken(reader, 'close')) return null;
  return lists.length === 1 ? (lists[0] ?? []) : lists.flat();
}

/** A reference alone gives what it holds, perhaps nothing; an expression must have a value. */
function readArgument(reader: ExpressionReader, grid: FormulaGrid): readonly number[] | null {
  const [first, second, third, fourth] = reader.tokens.slice(reader.next, reader.next + 4);
  // The token after the reference decides. "SUM(B1)" skips a cell without a value, while
  // "SUM(B1*2)" must go on to readExpression or the "*2" would be left over.
  if (first?.kind === 'reference' && endsArgument(second)) {
    reader.next += 1;
    return referencedValues(first.text, grid);
  }
  if (first?.kind === 'reference' && second?.kind === 'colon' && third?.kind === 'reference' && endsArgument(fourth)) {
    // Steps over both references and the colon, but leaves the comma or bracket for readArguments.
    reader.next += 3;
    return rangeValues(first.text, third.text, grid);
  }
  const value = readExpression(reader);
  return Number.isNaN(value) ? null : [value];
}

function endsArgument(token: FormulaToken | undefined): boolean {
  return token?.kind === 'comma' || token?.kind === 'close';
}

/**
 * A name that isn't found adds nothing to the function instead of failing it, unlike in cellValue.
 */
function referencedValues(name: string, grid: FormulaGrid): readonly number[] {
  const found = resolveReference(name, grid);
  if (!found) return [];
  if (found.row === null) return grid.column(found.column);
  const value = grid.cell(found.column, found.row);
  return value === null ? [] : [value];
}

function rangeValues(first: string, last: string, grid: FormulaGrid): number[] {
  const from = resolveReference(first, grid);
  const to = resolveReference(last, grid);
  if (!from || !to) return [];
  const { left, right, top, bottom } = blockBetween(from, to, grid);
  const values: number[] = [];
  // Both ends belong to the block. Cells without a value are left out, so AVG over 2, null and 4
  // is 3.
  for (let row = top; row <= bottom; row++) {
    for (let column = left; column <= right; column++) {
      const value = grid.cell(column, row);
      if (value !== null) values.push(value);
    }
  }
  return values;
}
