/**
 * Works out an expression while reading it, from left to right. NaN stands for "no value": it runs through every further
 * sum, so one missing number leaves the whole formula without a result.
 */
import type { FormulaOperator, FormulaToken } from './tokens';

export interface ExpressionRules {
  /** The signs that may stand before a number. */
  readonly signs: readonly FormulaOperator[];
  /** The value of a name. The reader stands after it and may be read on. */
  readonly valueOf: (name: string, reader: ExpressionReader) => number;
}

export interface ExpressionReader {
  readonly rules: ExpressionRules;
  readonly tokens: readonly FormulaToken[];
  next: number;
  depth: number;
}

export function evaluateExpression(tokens: readonly FormulaToken[], rules: ExpressionRules): number | null {
  const reader = { rules, tokens, next: 0, depth: 0 };
  const value = readExpression(reader);
  return reader.next === tokens.length && !Number.isNaN(value) ? value : null;
}

export function readExpression(reader: ExpressionReader, lowestRank = 1): number {
  let value = readOperand(reader);
  for (;;) {
    const token = reader.tokens[reader.next];
    if (token?.kind !== 'operator' || rankOf(token.operator) < lowestRank) return value;
    reader.next++;
    value = calculate(value, token.operator, readExpression(reader, rankOf(token.operator) + 1));
  }
}

/** Steps over the next token when it is of this kind. */
export function skipToken(reader: ExpressionReader, kind: FormulaToken['kind']): boolean {
  const found = reader.tokens[reader.next]?.kind === kind;
  if (found) reader.next++;
  return found;
}

/** Nobody writes this many brackets within brackets; a text that does would exhaust the stack. */
const MAX_DEPTH = 100;

function readOperand(reader: ExpressionReader): number {
  if (reader.depth === MAX_DEPTH) return Number.NaN;
  reader.depth++;
  const value = readValue(reader);
  reader.depth--;
  return finite(value);
}

function readValue(reader: ExpressionReader): number {
  const token = reader.tokens[reader.next++];
  if (token?.kind === 'number') return token.value;
  if (token?.kind === 'reference') return reader.rules.valueOf(token.text, reader);
  if (token?.kind === 'operator' && reader.rules.signs.includes(token.operator)) {
    return calculate(0, token.operator, readOperand(reader));
  }
  if (token?.kind !== 'open') return Number.NaN;
  const value = readExpression(reader);
  return skipToken(reader, 'close') ? value : Number.NaN;
}

function rankOf(operator: FormulaOperator): number {
  return operator === '+' || operator === '-' ? 1 : 2;
}

function calculate(left: number, operator: FormulaOperator, right: number): number {
  switch (operator) {
    case '+':
      return finite(left + right);
    case '-':
      return finite(left - right);
    case '*':
      return finite(left * right);
    case '/':
      return finite(left / right);
    case '%':
      return finite(left % right);
  }
}

function finite(value: number): number {
  return Number.isFinite(value) ? value : Number.NaN;
}
