/** Reads the texts of a table as formulas see them: named columns, numbered data rows, and the values between. */
import { columnLetters } from './cell-addresses';
import { columnKeyOfHeader, isFormulaText, isSumLabel, parseFxHeader } from './cell-syntax';
import { type ColumnType, currencySignOf, detectColumnType } from './cell-values';
import type { RowValues } from './column-formula';
import { type FormulaGrid, createFormulaGrid } from './formula-grid';
import { type FormulaToken, tokenizeColumnFormula } from './tokens';

/** The texts of all cells, row by row. The first row is the header, and its cells are the columns. */
export type TableTexts = readonly (readonly string[])[];

export interface FormulaTable {
  readonly columns: readonly FormulaColumn[];
  /** For each row of the table its number in formulas; 0 for the header and for rows of totals. */
  readonly rowNumbers: readonly number[];
  /** The rows that have a number. */
  readonly dataRows: TableTexts;
  readonly grid: FormulaGrid;
}

export interface FormulaColumn {
  /** The header without its formula. */
  readonly name: string;
  readonly key: string;
  readonly hasFxHeader: boolean;
  /** What the column computes; empty when it computes nothing. */
  readonly expr: string;
  /** Of that expression; none when it can't be read. */
  readonly tokens: readonly FormulaToken[];
  readonly type: ColumnType;
  /** The sign for its amounts. */
  readonly currency: string;
}

export function readFormulaTable(rows: TableTexts): FormulaTable {
  let count = 0;
  const rowNumbers = rows.map(([first = ''], index) => (index === 0 || isSumLabel(first) ? 0 : ++count));
  const dataRows = rows.filter((_, index) => rowNumbers[index]);
  const columns = (rows[0] ?? []).map((header, index) =>
    readColumn(
      header,
      dataRows.map((row) => typedText(row[index] ?? '')),
    ),
  );
  return {
    columns: columns.map((column) => (column.expr ? { ...column, ...computedType(column, columns) } : column)),
    rowNumbers,
    dataRows,
    grid: createFormulaGrid(
      columns.map(({ key }) => key),
      dataRows,
    ),
  };
}

/** The typed values of a row, for column formulas; computed columns can't be used. */
export function rowValues({ columns, grid }: FormulaTable, row: number): RowValues {
  return new Map(
    columns.flatMap(({ key, hasFxHeader }, index) => (hasFxHeader ? [] : [[key, grid.cell(index, row)] as const])),
  );
}

/** How a formula names a whole column: by its letters, unless another column is called like them. */
export function columnReference({ columns, grid }: FormulaTable, column: number): string {
  const letters = columnLetters(column);
  const named = grid.colByName(letters.toLowerCase());
  return named < 0 || named === column ? letters : `[${columns[column]?.name ?? ''}]`;
}

/** Formulas name a column in one line. */
function readColumn(text: string, texts: readonly string[]): FormulaColumn {
  const header = text.replaceAll('\n', ' ');
  const fx = parseFxHeader(header);
  const expr = fx?.expr ?? '';
  return {
    name: fx?.name ?? header.trim(),
    key: columnKeyOfHeader(header),
    hasFxHeader: fx !== null,
    expr,
    tokens: tokenizeColumnFormula(expr) ?? [],
    type: detectColumnType(texts),
    currency: currencySignOf(texts),
  };
}

/** "$" in a formula belongs to a reference and is no currency. */
function typedText(text: string): string {
  return isFormulaText(text) ? text.replaceAll('$', '') : text;
}

/** The type of a formula's results: amounts if it uses a column of amounts, otherwise numbers. */
function computedType(
  { tokens }: FormulaColumn,
  columns: readonly FormulaColumn[],
): Pick<FormulaColumn, 'type' | 'currency'> {
  const names = new Set(tokens.map((token) => token.kind === 'reference' && token.text));
  const amount = columns.find(({ key, type }) => type === 'currency' && key !== '' && names.has(key));
  return { type: amount ? 'currency' : 'number', currency: amount?.currency ?? '' };
}
