/** Writes formulas and formatted values into cells, as the ordinary texts that they are. */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { CellSelection, isInTable } from '@milkdown/kit/prose/tables';
import { type CellFormat, formatCellValue } from '@/domain/table-formulas/cell-formats';
import { isFormulaText, isSumLabel } from '@/domain/table-formulas/cell-syntax';
import { noteTypes } from '@/text/note-schema/note-types';
import { cellText, tableTexts } from '@/text/tables/table-texts';
import { selectCellEnd, selectedCells } from './table-cells';

/** The text replaces all that the cell holds. The caret goes behind it. Null where no cell is. */
export function setCellText(tr: Transaction, position: number, text: string): Transaction | null {
  if (!isCell(tr.doc, position)) return null;
  replaceCellText(tr, position, text);
  return selectCellEnd(tr, position);
}

/**
 * The caret goes one place back from the end, between the brackets, ready for the range.
 */
export function insertFormula(state: EditorState): Transaction | null {
  if (!isInTable(state)) return null;
  const tr = state.tr.insertText('=SUM()');
  return tr.setSelection(TextSelection.create(tr.doc, tr.selection.head - 1)).scrollIntoView();
}

/** Rows of totals and formulas stay as they are. */
export function formatCells(state: EditorState, format: CellFormat): Transaction | null {
  // Selected cells limit both rows and columns; a mere caret stands for its whole column. The
  // first row is left out either way, as is a row whose first cell is a label of totals.
  const cells = selectedCells(state);
  if (!cells) return null;
  const { table, tableStart, map, left, right } = cells;
  const [top, bottom] = state.selection instanceof CellSelection ? [cells.top, cells.bottom] : [0, map.height];
  const positions = tableTexts(table).flatMap(([label = ''], row) => {
    const isData = row > 0 && row >= top && row < bottom && !isSumLabel(label);
    return isData ? map.cellsInRect({ left, right, top: row, bottom: row + 1 }) : [];
  });
  const { tr } = state;
  // From the last cell to the first, since a new text of another length shifts all that follows:
  // the positions still to come stay valid without mapping. The set is needed because a cell
  // merged over two rows is found once for each.
  for (const position of [...new Set(positions)].sort((a, b) => b - a)) {
    const cell = table.nodeAt(position);
    const text = cell ? cellText(cell) : '';
    const formatted = isFormulaText(text) ? text : formatCellValue(text, format);
    if (formatted !== text) replaceCellText(tr, tableStart + position, formatted);
  }
  return tr.docChanged ? tr : null;
}

/**
 * `position` is right before the cell. With position 10 and size 8, the content from 11 to 17
 * gives way to one plain paragraph, while the cell and its attributes stay. The text needs at
 * least one character, as ProseMirror allows no empty text node.
 */
function replaceCellText(tr: Transaction, position: number, text: string): void {
  const size = tr.doc.nodeAt(position)?.nodeSize;
  const { paragraph } = noteTypes(tr.doc.type);
  if (!size) return;
  tr.replaceWith(position + 1, position + size - 1, paragraph.create(null, paragraph.schema.text(text)));
}

/**
 * Goes by the role in the schema, so header cells count as well. A position with no node behind it
 * gives false.
 */
function isCell(doc: Node, position: number): boolean {
  if (position < 0 || position > doc.content.size) return false;
  const role: unknown = doc.nodeAt(position)?.type.spec['tableRole'];
  return role === 'cell' || role === 'header_cell';
}
