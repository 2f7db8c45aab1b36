/** The row of totals: one that begins with "Σ". */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import { type EditorState, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { TableMap } from '@milkdown/kit/prose/tables';
import { isSumLabel } from '@/domain/table-formulas/cell-syntax';
import { columnReference, readFormulaTable } from '@/domain/table-formulas/formula-table';
import { noteTypes } from '@/text/note-schema/note-types';
import { tableTexts } from '@/text/tables/table-texts';
import { setCellText } from './formula-cells';
import { selectedCells } from './table-cells';

/** Adds it, or takes it away where the table ends with one. */
export function toggleSumRow(state: EditorState): Transaction | null {
  const cells = selectedCells(state);
  if (!cells) return null;
  const { table, tableStart, map } = cells;
  const { tr } = state;
  const end = tableStart + table.content.size;
  const last = table.lastChild;
  if (last && table.childCount > 1 && isSumLabel(last.firstChild?.textContent ?? '')) {
    const start = end - last.nodeSize;
    tr.delete(start, end);
    // A caret in that row stays in the table.
    return state.selection.from > start ? tr.setSelection(Selection.near(tr.doc.resolve(start), -1)) : tr;
  }
  return tr.insert(end, createSumRow(state.schema, map.width)).scrollIntoView();
}

/**
 * Writes the function over the whole selected column into the last row of totals, and makes that row where it is missing.
 * Null for the first column, which says what the row is.
 */
export function buildTableSumRow(state: EditorState, functionName: string): Transaction | null {
  const cells = selectedCells(state);
  if (!cells || cells.left === 0) return null;
  const { table, tableStart, map, left } = cells;
  const { tr } = state;
  const texts = tableTexts(table);
  const lastSumRow = texts.findLastIndex(([label = ''], row) => row > 0 && isSumLabel(label));
  if (lastSumRow < 0) tr.insert(tableStart + table.content.size, createSumRow(state.schema, map.width));

  const changed = tr.doc.resolve(tableStart).parent;
  const row = lastSumRow < 0 ? changed.childCount - 1 : lastSumRow;
  const position = tableStart + TableMap.get(changed).positionAt(row, left, changed);
  const formula = `=${functionName}(${columnReference(readFormulaTable(texts), left)})`;
  return setCellText(tr, position, formula)?.scrollIntoView() ?? null;
}

function createSumRow(schema: Schema, columns: number): Node[] {
  const { table_row: row, table_cell: cell, paragraph } = noteTypes({ schema });
  const texts = Array.from({ length: columns }, (_, column) => (column === 0 ? schema.text('Σ') : null));
  return [
    row.create(
      null,
      texts.map((text) => cell.create(null, paragraph.create(null, text))),
    ),
  ];
}
