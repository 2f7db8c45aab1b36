/** Cuts formulas into numbers, names and signs. A text with anything else in it is no formula and gives null. */
import { parseCellNumber } from './cell-values';

export type FormulaOperator = '+' | '-' | '*' | '/' | '%';

export type FormulaToken =
  | { readonly kind: 'number'; readonly value: number }
  | { readonly kind: 'reference'; readonly text: string }
  | { readonly kind: 'operator'; readonly operator: FormulaOperator }
  | { readonly kind: 'open' | 'close' | 'comma' | 'colon' };

/** The formula of a cell, without its "=". */
export function tokenizeFormula(text: string): FormulaToken[] | null {
  return tokenize(text, CELL_SIGNS);
}

/** The expression of a computed column. It names columns by their keys, and knows no lists and no ranges. */
export function tokenizeColumnFormula(expression: string): FormulaToken[] | null {
  const tokens = tokenize(expression, COLUMN_SIGNS);
  return tokens && tokens.map((token) => (token.kind === 'reference' ? reference(token.text.toLowerCase()) : token));
}

/** What a sign means; null for one that is read over. */
type Signs = ReadonlyMap<string, FormulaToken | null>;

const COLUMN_SIGNS: Signs = new Map([
  ['(', { kind: 'open' }],
  [')', { kind: 'close' }],
  ['+', operator('+')],
  ['-', operator('-')],
  ['*', operator('*')],
  ['×', operator('*')],
  ['·', operator('*')],
  ['/', operator('/')],
  ['÷', operator('/')],
  ['%', operator('%')],
]);

const CELL_SIGNS: Signs = new Map([
  ...COLUMN_SIGNS,
  [',', { kind: 'comma' }],
  [';', { kind: 'comma' }],
  [':', { kind: 'colon' }],
  ['$', null],
]);

const PIECE = /\s+|\[([^\]]*)\]|([\p{L}_][\p{L}\p{N}_]*)|(\d[\d.,]*)|./gsu;

function tokenize(text: string, signs: Signs): FormulaToken[] | null {
  const tokens: FormulaToken[] = [];
  for (const [piece, bracketed, word, digits] of text.matchAll(PIECE)) {
    if (piece.trim() === '') continue;
    const name = bracketed?.trim() ?? word;
    const token = name !== undefined ? reference(name) : digits ? number(digits) : signs.get(piece);
    if (token === undefined) return null;
    if (token) tokens.push(token);
  }
  return tokens;
}

function reference(text: string): FormulaToken {
  return { kind: 'reference', text };
}

function number(digits: string): FormulaToken | undefined {
  const value = parseCellNumber(digits);
  return value === null ? undefined : { kind: 'number', value };
}

function operator(sign: FormulaOperator): FormulaToken {
  return { kind: 'operator', operator: sign };
}
