/** Formulas of computed columns, worked out for one row at a time: "price * qty". */
import { evaluateExpression } from './expression';
import { type FormulaToken, tokenizeColumnFormula } from './tokens';

/** The numbers of a row by the keys of their columns. */
export type RowValues = ReadonlyMap<string, number | null>;

export function evaluateFormula(expression: string, values: RowValues): number | null {
  const tokens = tokenizeColumnFormula(expression);
  return tokens && evaluateColumnTokens(tokens, values);
}

export function evaluateColumnTokens(tokens: readonly FormulaToken[], values: RowValues): number | null {
  return evaluateExpression(tokens, { signs: ['-'], valueOf: (key) => values.get(key) ?? Number.NaN });
}
