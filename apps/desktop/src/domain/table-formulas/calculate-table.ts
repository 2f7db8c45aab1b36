/**
 * What a table shows beside its texts: results, totals, and which cells hold numbers or days. It runs at each key stroke
 * in a table with formulas.
 */
import { aggregateValues } from './aggregates';
import { evaluateCellFormula } from './cell-formula';
import { formatFormulaResult } from './cell-formats';
import { isFormulaText, isSumLabel, parseFxHeader } from './cell-syntax';
import { readsAlike } from './cell-values';
import { evaluateColumnTokens } from './column-formula';
import { type FormulaColumn, type FormulaTable, type TableTexts, readFormulaTable, rowValues } from './formula-table';

export type CellRole =
  /** Nothing to mark. */
  | 'text'
  | 'number'
  | 'date'
  | 'fxHeader'
  /** In a column that computes. */
  | 'computed'
  | 'formula'
  | 'totalLabel'
  | 'total'
  /** A formula in a row of totals. */
  | 'totalFormula';

export interface CalculatedCell {
  readonly role: CellRole;
  readonly value: number | null;
  /** To be shown after the text; empty when there is nothing to show. */
  readonly result: string;
}

/** The cells in their places; none at all for a table without formulas. */
export function calculateTable(rows: TableTexts): CalculatedCell[][] {
  if (!hasFormulas(rows)) return [];
  const table = readFormulaTable(rows);
  const data = rows.map((texts, index) => dataCells(texts, table.rowNumbers[index] ?? 0, table));
  return rows.map((texts, index) => {
    if (index === 0) return table.columns.map(({ hasFxHeader }) => plainCell(hasFxHeader ? 'fxHeader' : 'text'));
    return table.rowNumbers[index] ? (data[index] ?? []) : totalCells(texts, data, table);
  });
}

export function hasFormulas([headers = [], ...body]: TableTexts): boolean {
  if (body.length === 0) return false;
  if (headers.some((text) => parseFxHeader(text) !== null)) return true;
  return body.some((texts) => isSumLabel(texts[0] ?? '') || texts.some(isFormulaText));
}

/** Whether both tables give the same results: only words differ, and no formula reads them. */
export function calculatesAlike(before: TableTexts, after: TableTexts): boolean {
  if (before.length !== after.length) return false;
  return after.every((texts, row) => {
    const earlier = before[row] ?? [];
    if (texts === earlier) return true;
    if (texts.length !== earlier.length) return false;
    return texts.every(
      (text, column) => text === earlier[column] || (row > 0 && areWords(text, earlier[column] ?? '')),
    );
  });
}

function areWords(a: string, b: string): boolean {
  return [a, b].every((text) => !isFormulaText(text) && !isSumLabel(text)) && readsAlike(a, b);
}

/** The calculated cells of a data row; none for the header and the totals. */
function dataCells(texts: readonly string[], row: number, table: FormulaTable): CalculatedCell[] {
  if (row === 0) return [];
  const values = rowValues(table, row);
  return table.columns.slice(0, texts.length).map((column, index) => {
    const text = texts[index] ?? '';
    if (isFormulaText(text)) return resultCell('formula', evaluateCellFormula(text, table.grid), column);
    if (column.expr) return resultCell('computed', evaluateColumnTokens(column.tokens, values), column);
    return plainCell(text.trim() ? ROLES[column.type] : 'text', table.grid.cell(index, row));
  });
}

const ROLES = { text: 'text', date: 'date', number: 'number', currency: 'number' } as const;

function totalCells(
  texts: readonly string[],
  data: readonly (readonly CalculatedCell[])[],
  table: FormulaTable,
): CalculatedCell[] {
  return table.columns.slice(0, texts.length).map((column, index) => {
    const text = texts[index] ?? '';
    if (isFormulaText(text)) return resultCell('totalFormula', evaluateCellFormula(text, table.grid), column);
    if (index === 0) return plainCell('totalLabel');
    if (ROLES[column.type] !== 'number') return plainCell('text');
    const values = data.map((cells) => cells[index]?.value ?? null).filter((value) => value !== null);
    return values.length > 0 ? resultCell('total', aggregateValues('sum', values), column) : plainCell('text');
  });
}

function resultCell(role: CellRole, value: number | null, { type, currency }: FormulaColumn): CalculatedCell {
  return { role, value, result: formatFormulaResult(value, type, currency) };
}

function plainCell(role: CellRole, value: number | null = null): CalculatedCell {
  return { role, value, result: '' };
}
