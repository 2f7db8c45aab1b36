/**
 * Changes the order of a table: sorts it, moves a row or a column, or the table itself. Formulas keep calculating with the
 * same cells. A table with merged cells stays as it is, and so does one whose cells are those of an office document.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { TableRect } from '@milkdown/kit/prose/tables';
import { isFormulaText } from '@/domain/table-formulas/cell-syntax';
import { readFormulaTable } from '@/domain/table-formulas/formula-table';
import { moveReferences, type TableMove } from '@/domain/table-formulas/move-references';
import { sortedPlaces } from '@/domain/table-formulas/sort-rows';
import { tableTexts } from '@/text/tables/table-texts';
import { moveByOneTransaction } from '../../blocks/block-moves';
import { isOfficeTable } from '../../schema/tables';
import { selectCell, selectedCells } from './table-cells';

export type TableReorder =
  | 'sortAsc'
  | 'sortDesc'
  | 'rowUp'
  | 'rowDown'
  | 'colLeft'
  | 'colRight'
  | 'tableUp'
  | 'tableDown';

/** Null when nothing would change. */
export function buildTableReorder(state: EditorState, reorder: TableReorder): Transaction | null {
  const cells = reorderableCells(state);
  return cells && REORDERS[reorder](state, cells);
}

/** A table can be sorted even when it is in order already. */
export function canMoveTablePart(state: EditorState, reorder: TableReorder): boolean {
  const cells = reorderableCells(state);
  if (!cells) return false;
  const isSort = reorder === 'sortAsc' || reorder === 'sortDesc';
  return isSort ? dataRowPlaces(cells).length > 1 : REORDERS[reorder](state, cells) !== null;
}

const REORDERS: Record<TableReorder, (state: EditorState, cells: TableRect) => Transaction | null> = {
  sortAsc: (state, cells) => sortRows(state, cells, 1),
  sortDesc: (state, cells) => sortRows(state, cells, -1),
  rowUp: (state, cells) => moveRow(state, cells, -1),
  rowDown: (state, cells) => moveRow(state, cells, 1),
  colLeft: (state, cells) => moveColumn(state, cells, -1),
  colRight: (state, cells) => moveColumn(state, cells, 1),
  tableUp: (state, cells) => moveTable(state, cells, -1),
  tableDown: (state, cells) => moveTable(state, cells, 1),
};

function reorderableCells(state: EditorState): TableRect | null {
  const cells = selectedCells(state);
  if (!cells || isOfficeTable(cells.table)) return null;
  return cells.table.children.every((row) => row.childCount === cells.map.width) ? cells : null;
}

/** Where the rows stand that have a number in formulas: neither the header nor totals. */
function dataRowPlaces({ table }: TableRect): number[] {
  const { rowNumbers } = readFormulaTable(tableTexts(table));
  return [...rowNumbers.keys()].filter((row) => rowNumbers[row]);
}

/** Rows of totals keep their places. */
function sortRows(state: EditorState, cells: TableRect, direction: 1 | -1): Transaction | null {
  const { table, top, left } = cells;
  const texts = tableTexts(table);
  const places = dataRowPlaces(cells);
  const order = sortedPlaces(
    places.map((row) => texts[row]?.[left] ?? ''),
    direction,
  );
  if (order.every((from, to) => from === to)) return null;
  return reorderRows(state, cells, places, order, places[order.indexOf(places.indexOf(top))] ?? top);
}

function moveRow(state: EditorState, cells: TableRect, direction: 1 | -1): Transaction | null {
  const places = dataRowPlaces(cells);
  const target = cells.top + direction;
  const [from, to] = [places.indexOf(cells.top), places.indexOf(target)];
  if (from < 0 || to < 0) return null;
  return reorderRows(state, cells, places, swapped([...places.keys()], from, to), target);
}

/** `order` lists the data rows by their present number, counted from 0. */
function reorderRows(
  state: EditorState,
  cells: TableRect,
  places: readonly number[],
  order: readonly number[],
  caretRow: number,
): Transaction {
  const rows = [...cells.table.children];
  order.forEach((from, to) => rows.splice(places[to] ?? 0, 1, cells.table.child(places[from] ?? 0)));
  const move: TableMove = {
    column: (index) => index,
    row: (number) => order.indexOf(number - 1) + 1 || number,
  };
  return replaceRows(state, cells, rows, move, { row: caretRow, column: cells.left });
}

/** The first column says which rows are totals, so it stays first while there are some. */
function moveColumn(state: EditorState, cells: TableRect, direction: 1 | -1): Transaction | null {
  const { table, map, left: from, top } = cells;
  const to = from + direction;
  const hasTotals = dataRowPlaces(cells).length < table.childCount - 1;
  if (to < 0 || to >= map.width || (hasTotals && Math.min(from, to) === 0)) return null;
  const rows = table.children.map((row) => row.copy(Fragment.from(swapped(row.children, from, to))));
  const column = (index: number) => (index === from ? to : index === to ? from : index);
  return replaceRows(state, cells, rows, { column, row: (number) => number }, { row: top, column: to });
}

function moveTable(state: EditorState, { tableStart }: TableRect, direction: 1 | -1): Transaction | null {
  const isTopLevel = state.doc.resolve(tableStart).depth === 1;
  return isTopLevel ? moveByOneTransaction(state, tableStart - 1, direction) : null;
}

function replaceRows(
  { tr }: EditorState,
  { table, tableStart }: TableRect,
  rows: readonly Node[],
  move: TableMove,
  caret: { readonly row: number; readonly column: number },
): Transaction {
  const { columns, grid } = readFormulaTable(tableTexts(table));
  const names = new Set(columns.map(({ key }) => key));
  const rewrite = (formula: string) =>
    moveReferences(formula, {
      ...move,
      columnCount: columns.length,
      rowCount: grid.rowCount,
      isColumnName: (key) => names.has(key),
    });
  const moved = table.copy(Fragment.from(rows.map((row, index) => (index === 0 ? row : withFormulas(row, rewrite)))));
  tr.replaceWith(tableStart, tableStart + table.content.size, moved.content);
  return selectCell(tr, tableStart, caret.row, caret.column);
}

/** Only of cells that hold nothing but text. The new formula looks as the old one began. */
function withFormulas(row: Node, rewrite: (formula: string) => string): Node {
  const cells = row.children.map((cell) => {
    const [paragraph, ...others] = cell.children;
    const first = paragraph?.firstChild;
    const isText = others.length === 0 && paragraph?.children.every((node) => node.isText);
    if (!first || !isText || !isFormulaText(cell.textContent)) return cell;
    const formula = rewrite(cell.textContent);
    if (formula === cell.textContent) return cell;
    return cell.copy(Fragment.from(paragraph.copy(Fragment.from(row.type.schema.text(formula, first.marks)))));
  });
  return row.copy(Fragment.from(cells));
}

function swapped<T>(list: readonly T[], a: number, b: number): T[] {
  return list.map((item, index) => (index === a ? (list[b] ?? item) : index === b ? (list[a] ?? item) : item));
}
