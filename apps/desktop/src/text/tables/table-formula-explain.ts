/** Says in words what the formula of a table's cell computes, and what is wrong with it. */
import { columnLetters } from '@/domain/table-formulas/cell-addresses';
import { evaluateCellFormula } from '@/domain/table-formulas/cell-formula';
import { formulaIn, isFormulaText } from '@/domain/table-formulas/cell-syntax';
import { evaluateColumnTokens } from '@/domain/table-formulas/column-formula';
import {
  type FormulaColumn,
  type FormulaTable,
  type TableTexts,
  readFormulaTable,
  rowValues,
} from '@/domain/table-formulas/formula-table';
import { tokenizeFormula } from '@/domain/table-formulas/tokens';
import type { Translate } from '@/foundation/i18n/use-t';
import { type FormulaPlace, describeFormula, sentence } from './table-formula-words';

/** The cell at the cursor, and the texts of its table with the header. */
export interface ActiveCellTable {
  readonly rows: TableTexts;
  readonly row: number;
  readonly col: number;
}

export interface FormulaExplanation {
  /** Null for a formula that can't be read. */
  readonly text: string | null;
  readonly issues: readonly string[];
}

/** Null for a cell without a formula. */
export function explainCellFormula(
  { rows, row, col }: ActiveCellTable,
  translate: Translate,
): FormulaExplanation | null {
  const table = readFormulaTable(rows);
  const text = rows[row]?.[col];
  const column = table.columns[col];
  if (text === undefined || !column) return null;

  const number = table.rowNumbers[row] ?? 0;
  if (row > 0 && isFormulaText(text)) {
    const place = { table, translate, cell: { column: col, row: number } };
    return explain(formulaIn(text), evaluateCellFormula(text, table.grid), place);
  }
  const isTotal = row > 0 && number === 0;
  if (isTotal) return col > 0 ? explainTotal(column, col, translate) : null;
  return column.expr ? explainColumn(column, number, table, translate) : null;
}

/** Explains a column's formula for one row. On the header no result can be missing. */
function explainColumn(
  { expr, tokens }: FormulaColumn,
  row: number,
  table: FormulaTable,
  translate: Translate,
): FormulaExplanation {
  const result = row === 0 ? 0 : evaluateColumnTokens(tokens, rowValues(table, row));
  const { text, issues } = explain(tokens.length > 0 ? expr : '', result, { table, translate, cell: null });
  return { text: text && translate('editor.table.explain.perRow', { expr: text }), issues };
}

function explain(formula: string, result: number | null, place: FormulaPlace): FormulaExplanation {
  const { text, issues } = describeFormula(tokenizeFormula(formula) ?? [], place);
  if (text === null) return { text, issues: [place.translate('editor.table.explain.issue.unreadable'), ...issues] };
  const isUnexplained = result === null && issues.length === 0;
  return { text, issues: isUnexplained ? [place.translate('editor.table.explain.issue.noResult')] : issues };
}

function explainTotal(column: FormulaColumn, index: number, translate: Translate): FormulaExplanation | null {
  if (column.type !== 'number' && column.type !== 'currency') return null;
  const name = column.name || columnLetters(index);
  const words = [
    translate('editor.table.fx.sum'),
    translate('editor.table.explain.of'),
    translate('editor.table.explain.column', { name }),
  ];
  return { text: sentence(words), issues: [] };
}
