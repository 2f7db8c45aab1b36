/** The numbers of a table as formulas see them. Nothing else is within their reach. */
import { columnIndexOfLetters } from './cell-addresses';
import { isFormulaText } from './cell-syntax';
import { parseCellNumber } from './cell-values';

/** Columns count from 0, data rows from 1. A cell with a formula counts as empty, so no formula waits for another. */
export interface FormulaGrid {
  readonly rowCount: number;
  readonly columnCount: number;
  readonly cell: (column: number, row: number) => number | null;
  readonly column: (column: number) => readonly number[];
  /** The first column with this key, or -1. */
  readonly colByName: (key: string) => number;
}

export function createFormulaGrid(keys: readonly string[], rows: readonly (readonly string[])[]): FormulaGrid {
  const numbers = rows.map((texts) => texts.map((text) => (isFormulaText(text) ? null : parseCellNumber(text))));
  const columns = keys.map((_, column) => numbers.map((row) => row[column] ?? null).filter((value) => value !== null));
  return {
    rowCount: rows.length,
    columnCount: keys.length,
    cell: (column, row) => numbers[row - 1]?.[column] ?? null,
    column: (column) => columns[column] ?? [],
    colByName: (key) => keys.indexOf(key),
  };
}

/** A cell, or a whole column when `row` is null. It may lie outside the table. */
export interface GridReference {
  readonly column: number;
  readonly row: number | null;
}

/** "B2", the name of a column, or up to three letters of one. A column named "b" comes before column B. */
export function resolveReference(text: string, grid: FormulaGrid): GridReference | null {
  const [, letters, digits] = /^([a-z]+)(\d+)$/i.exec(text) ?? [];
  if (letters) return { column: columnIndexOfLetters(letters), row: Number(digits) };
  const named = grid.colByName(text.trim().toLowerCase());
  if (named >= 0) return { column: named, row: null };
  return /^[a-z]{1,3}$/i.test(text) ? { column: columnIndexOfLetters(text), row: null } : null;
}

/** The rectangle between two references, as far as it lies in the table; all bounds belong to it. */
interface GridBlock {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export function blockBetween(from: GridReference, to: GridReference, grid: FormulaGrid): GridBlock {
  const rows = [from.row ?? 1, to.row ?? grid.rowCount];
  return {
    left: Math.min(from.column, to.column),
    right: Math.min(Math.max(from.column, to.column), grid.columnCount - 1),
    top: Math.max(Math.min(...rows), 1),
    bottom: Math.min(Math.max(...rows), grid.rowCount),
  };
}
