/** What formulas, menus and moves need to know about a table and its cells. */
import { type EditorState, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { CellSelection, isInTable, selectedRect, TableMap, type TableRect } from '@milkdown/kit/prose/tables';

/** Null outside tables. The rectangle of a caret is its cell. */
export function selectedCells(state: EditorState): TableRect | null {
  return isInTable(state) ? selectedRect(state) : null;
}

export function cellSelectionIncludes({ selection }: EditorState, position: number): boolean {
  let isIncluded = false;
  if (selection instanceof CellSelection) selection.forEachCell((_cell, at) => (isIncluded ||= at === position));
  return isIncluded;
}

/** The caret goes behind what the cell holds. */
export function selectCell(tr: Transaction, tableStart: number, row: number, column: number): Transaction {
  const table = tr.doc.resolve(tableStart).parent;
  return selectCellEnd(tr, tableStart + TableMap.get(table).positionAt(row, column, table));
}

export function selectCellEnd(tr: Transaction, position: number): Transaction {
  const end = position + (tr.doc.nodeAt(position)?.nodeSize ?? 1) - 1;
  return tr.setSelection(Selection.near(tr.doc.resolve(end), -1));
}
