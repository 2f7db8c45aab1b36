/** The app's menu for tables. */
import { parseFxHeader } from '@/domain/table-formulas/cell-syntax';
import { nonEmptyTextOr, numberFrom, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import { setCellText } from '@/editor/plugins/tables/formula-cells';
import type { SessionHandle } from '@/editor/session/session-handle';
import { translateNow } from '@/foundation/i18n/translate';
import { nearestNodeOfType } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import type { CommandTable } from './command-table';

/**
 * The flags have different defaults. A row or column is added behind unless `after` is exactly
 * false, while sorting and moving go down, right or descending only on exactly true.
 */
export const menuTableCommands: CommandTable = {
  'AND-171': ({ after }, handle) => handle.addTableRow(after !== false),
  'AND-172': (_command, handle) => handle.deleteTableRow(),
  'AND-173': ({ after }, handle) => handle.addTableColumn(after !== false),
  'AND-174': (_command, handle) => handle.deleteTableColumn(),
  'AND-175': ({ value }, handle) => handle.setTableAlign(oneOf(['left', 'center', 'right'], value, 'left')),
  'AND-176': (_command, handle) => handle.insertTableSumRow(),
  'AND-177': (_command, handle) => handle.autoFitTableColumns(),
  'AND-178': (_command, handle) => handle.setUniformTableColumns(),
  'AND-179': (_command, handle) => handle.deleteTable(),
  'AND-180': explainFormula,
  'AND-181': (command, handle) => calculate(command, handle, 'SUM'),
  'AND-182': (command, handle) => calculate(command, handle, 'AVERAGE'),
  'AND-183': (command, handle) => calculate(command, handle, 'MIN'),
  'AND-184': (command, handle) => calculate(command, handle, 'MAX'),
  'AND-185': (command, handle) => calculate(command, handle, 'COUNT'),
  'AND-186': ({ value, fn }, handle) => {
    const cell = handle.getActiveCellPos();
    // Without an active cell nothing happens here, whereas `calculate` turns to the whole column
    // then.
    if (cell !== null) handle.applyCellFormula(cell, nonEmptyTextOr(fn, 'SUM'), String(value));
  },
  'AND-187': ({ value, type }, handle) => {
    handle.formatTableCells({ type: nonEmptyTextOr(type, 'number'), decimals: decimalsFrom(value) });
  },
  'AND-188': ({ value }, handle) => {
    // The app gives only the decimals, so the type is read back from how the cell is written: "12
    // %" stays a percentage.
    handle.formatTableCells({ type: writtenType(activeCellText(handle)), decimals: decimalsFrom(value) });
  },
  'AND-189': ({ descending }, handle) => void handle.reorderTable(descending === true ? 'sortDesc' : 'sortAsc'),
  'AND-190': ({ down }, handle) => void handle.reorderTable(down === true ? 'rowDown' : 'rowUp'),
  'AND-191': ({ right }, handle) => void handle.reorderTable(right === true ? 'colRight' : 'colLeft'),
  'AND-192': ({ down }, handle) => void handle.reorderTable(down === true ? 'tableDown' : 'tableUp'),
  'AND-193': ({ rows, cols }, handle) => handle.insertTable(numberFrom(rows), numberFrom(cols)),
  'AND-1263': ({ value }, handle) => handle.setTableColumnWidth(Math.max(48, numberFrom(value) ?? 120)),
  'AND-1264': calculateColumn,
};

async function explainFormula(_command: UnknownRecord, handle: SessionHandle): Promise<void> {
  // Read before the import is awaited, since the selection may be in another cell by the time the
  // module is there.
  const cell = handle.getActiveCellTable();
  // Few people ask, and all would wait for it.
  const { explainCellFormula } = await import('@/text/tables/table-formula-explain');
  const explanation = cell && explainCellFormula(cell, translateNow);
  // No active cell and a cell with nothing to explain end alike, in a general text with no issues,
  // so the app gets its event in both cases.
  sendEditorEvent('formula', { ...(explanation ?? { text: translateNow('editor.table.explain.none'), issues: [] }) });
}

/** Inserts a formula over the cells that the app names, or over the whole column in the row of totals. */
function calculate({ value }: UnknownRecord, handle: SessionHandle, functionName: string): void {
  const cell = handle.getActiveCellPos();
  const cells = String(value);
  // The named cells need an active cell to hold the result. If either is lacking, the column
  // formula is applied instead.
  if (cells && cell !== null) handle.applyCellFormula(cell, functionName, cells);
  else handle.applyColumnFormula(functionName);
}

function decimalsFrom(value: unknown): number {
  // Only an unreadable value gives 2; a 0 is kept, for whole numbers.
  return numberFrom(value) ?? 2;
}

/**
 * An empty text stands for no active cell as well as for an empty one. `writtenType` makes
 * "number" of both.
 */
function activeCellText({ view, getActiveCellPos }: SessionHandle): string {
  const cell = getActiveCellPos();
  return (cell !== null && view.state.doc.nodeAt(cell)?.textContent) || '';
}

/**
 * A percent sign counts only at the end and is looked for first, a currency sign counts anywhere:
 * "5 %" is a percentage, "$5" a currency, and "5% off" a plain number.
 */
function writtenType(text: string): string {
  if (/%\s*$/.test(text)) return 'percent';
  return /[$€£]/.test(text) ? 'currency' : 'number';
}

/** The formula goes into the column's header, which keeps its name. */
function calculateColumn({ value }: UnknownRecord, { view, getActiveCellColumn }: SessionHandle): void {
  const { node: table, pos } = nearestNodeOfType(view.state, 'table');
  const column = getActiveCellColumn();
  const header = column === null ? null : table.firstChild?.maybeChild(column);
  // The header is the cell of the first row in the active column. `maybeChild` gives null when
  // that row has no such cell, and then nothing is written.
  if (column === null || !header) return;

  const written = String(value);
  // Of a header that already holds a formula only the name is taken, so a second formula replaces
  // the first and isn't added to it.
  const name = parseFxHeader(header.textContent)?.name ?? header.textContent;
  // A text that already begins with "fx " is taken whole, with the name it brings. Otherwise a
  // header "Price" and the value "A*2" give "fx Price = A*2", and a blank header is named "Total".
  const text = /^fx\s/i.test(written) ? written : `fx ${name.trim() || 'Total'} = ${written}`;
  // Checked before the transaction is built, so a formula without an expression leaves the header
  // as it was.
  if (!parseFxHeader(text)?.expr) throw new Error('formula_required');
  // `pos` is before the table, `pos + 1` before its first row and `pos + 2` inside that row. For a
  // table at 10 whose first cells have the sizes 6 and 8, column 2 starts at 12 + 6 + 8 = 26.
  const position = view.state.doc.resolve(pos + 2).posAtIndex(column);
  const transaction = setCellText(view.state.tr, position, text);
  if (transaction) view.dispatch(transaction);
}
