/** Makes a workbook of the cells that a model wrote. A formula can reach other files and the web, so only calculations are taken. */
import ExcelJS from 'exceljs';
import { isRecord, textOrNull } from '../../../apps/desktop/src/domain/unknown-value';

/**
 * Each limit itself is still allowed. Rows count for one sheet and columns for one row, but cells
 * add up over the whole book: with 200 columns filled, 1,000 rows use up the 200,000.
 */
const MOST = { sheets: 20, rows: 10_000, columns: 200, cells: 200_000, characters: 32_767 };

/**
 * Names must be in capitals, since isCalculation turns a called name into capitals before it looks
 * here. Each piece but the last ends with a blank, or two names would run together.
 */
const FUNCTIONS = new Set(
  (
    'ABS AND AVERAGE AVERAGEIF CEILING CONCAT CONCATENATE COUNT COUNTA COUNTBLANK COUNTIF DATE DAY DAYS FLOOR IF IFERROR INDEX INT ' +
    'LEFT LEN LOWER MATCH MAX MEDIAN MID MIN MOD MONTH NOT OR POWER PRODUCT RIGHT ROUND ROUNDDOWN ROUNDUP SQRT STDEV SUM SUMIF ' +
    'SUMPRODUCT TEXT TODAY TRIM UPPER VLOOKUP YEAR'
  ).split(' '),
);

/**
 * The input is unknown, so it is checked level by level. The first problem throws, and no
 * half-made workbook comes back.
 */
export async function makeWorkbook({ sheets }: { readonly sheets?: unknown }): Promise<Uint8Array> {
  if (!Array.isArray(sheets) || sheets.length === 0) throw new Error('workbook-no-sheets');
  if (sheets.length > MOST.sheets) throw new Error('workbook-too-many-sheets');
  const book = new ExcelJS.Workbook();
  let cells = 0;
  for (const [number, sheet] of sheets.entries()) {
    const { name, rows } = isRecord(sheet) ? sheet : {};
    const title = textOrNull(name)?.trim();
    // Compared without regard to case, as Excel does: `Plan` and `plan` can't stand in one book.
    const isTaken = book.worksheets.some((other) => other.name.toLowerCase() === title?.toLowerCase());
    // 31 characters and the forbidden signs are Excel's own rules for sheet names. The number in
    // the error counts from 1.
    if (!title || title.length > 31 || /[\\/?*:[\]]/.test(title) || isTaken || !Array.isArray(rows)) {
      throw new Error(`workbook-sheet-invalid:${number + 1}`);
    }
    if (rows.length > MOST.rows) throw new Error('workbook-too-many-rows');
    const page = book.addWorksheet(title);
    for (const row of rows) {
      if (!Array.isArray(row)) throw new Error(`workbook-sheet-invalid:${number + 1}`);
      if (row.length > MOST.columns) throw new Error('workbook-too-many-columns');
      // Counted before the row is added, so a row that goes over the limit writes no cells.
      cells += row.length;
      if (cells > MOST.cells) throw new Error('workbook-too-many-cells');
      const line = page.addRow([]);
      row.forEach((value, column) => {
        const cell = line.getCell(column + 1);
        cell.value = cellValue(value, cell.address);
      });
    }
  }
  return new Uint8Array(await book.xlsx.writeBuffer());
}

function cellValue(value: unknown, address: string): ExcelJS.CellValue {
  if (value === null || typeof value === 'boolean') return value;
  // NaN and the infinities fall through to the end and are refused there as invalid cells.
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  // Text that begins with `=` stays text; a formula has to come as an object with a `formula`
  // field.
  if (typeof value === 'string') {
    if (value.length > MOST.characters) throw new Error(`workbook-cell-too-long:${address}`);
    return value;
  }
  // `=SUM(A1:A3)` becomes `SUM(A1:A3)`, as the library wants it without the sign. What is empty
  // afterwards is refused.
  const formula = isRecord(value) ? textOrNull(value['formula'])?.replace(/^=/, '').trim() : null;
  if (!formula) throw new Error(`workbook-cell-invalid:${address}`);
  if (!isCalculation(formula)) throw new Error(`workbook-formula-not-allowed:${address}`);
  return { formula, result: undefined } as ExcelJS.CellFormulaValue;
}

/** Brackets and strokes lead to other files and programs. */
function isCalculation(formula: string): boolean {
  // Quoted text is emptied first, so its brackets don't count: `CONCAT("a(b)",A1)` becomes
  // `CONCAT("",A1)`, and CONCAT is the one name left to check.
  const code = formula.replace(/"(?:[^"]|"")*"/g, '""');
  // A name is what stands right before a round bracket, dots included. `(A1+A2)*2` calls nothing
  // and passes.
  const called = Array.from(code.matchAll(/([a-z_][\w.]*)\s*\(/gi), ([, name = '']) => name.toUpperCase());
  return !/[[\]|]/.test(code) && called.every((name) => FUNCTIONS.has(name));
}
