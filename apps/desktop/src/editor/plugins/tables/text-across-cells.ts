/**
 * Selections over several table cells: of whole ones, or of text that goes on from one into another or over the border of the
 * table. What replaces them stands where they begin and leaves each cell, and the text behind the table, in its place.
 */
import { type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import { Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { cellAround, CellSelection } from '@milkdown/kit/prose/tables';
import type { TextRange } from '@/domain/text-ranges';
import { isTableCell } from '@/text/note-schema/note-types';

/** The selection with these ways, or null where it has them or needs none. */
export function acrossCells(selection: Selection): Selection | null {
  if (selection instanceof CellSelection && !(selection instanceof WholeCells))
    return new WholeCells(selection.$anchorCell, selection.$headCell);
  if (!isTextAcrossCells(selection) || selection instanceof TextAcrossCells) return null;
  return new TextAcrossCells(selection.$anchor, selection.$head);
}

/** The framework would write into the cell at which the selection ended. */
class WholeCells extends CellSelection {
  override replace(tr: Transaction, content = Slice.empty): void {
    const first = Math.min(...this.ranges.map(({ $from }) => $from.pos));
    super.replace(tr);
    tr.setSelection(Selection.near(tr.doc.resolve(first)));
    if (content.size > 0) tr.replaceSelection(content);
  }
}

/** The rest of the last text would join the first cell. */
class TextAcrossCells extends TextSelection {
  override replace(tr: Transaction, content = Slice.empty): void {
    const { from } = this;
    deleteText(tr, this);
    tr.setSelection(TextSelection.near(tr.doc.resolve(from)));
    if (content.size > 0) tr.replaceSelection(content);
  }

  override replaceWith(tr: Transaction, node: Parameters<TextSelection['replaceWith']>[1]): void {
    this.replace(tr);
    tr.replaceSelectionWith(node, false);
  }
}

export function isTextAcrossCells(selection: Selection): selection is TextSelection {
  if (!(selection instanceof TextSelection) || selection.empty) return false;
  return cellAround(selection.$from)?.pos !== cellAround(selection.$to)?.pos;
}

export function crossesTableBorder({ $from, $to }: Selection): boolean {
  return tableAround($from)?.from !== tableAround($to)?.from;
}

function deleteText(tr: Transaction, { $from, $to, from, to }: TextSelection): void {
  const [first, last] = [tableAround($from), tableAround($to)];
  if (first && last && first.from === last.from) {
    clearCells(tr, from, to);
    return;
  }
  if (last) clearCells(tr, last.from, to);
  const [start, end] = [first?.to ?? from, last?.from ?? to];
  if (start < end) tr.delete(start, end);
  if (first) clearCells(tr, from, first.to);
}

/** Clears the cells in a range. One with several paragraphs keeps a single one. */
function clearCells(tr: Transaction, from: number, to: number): void {
  const texts: TextRange[] = [];
  tr.doc.nodesBetween(from, to, (node, position) => {
    if (!isTableCell(node)) return true;
    // From the start of its first paragraph to the end of its last one.
    texts.push({ from: Math.max(from, position + 2), to: Math.min(to, position + node.nodeSize - 2) });
    return false;
  });
  for (const text of texts.toReversed()) if (text.from < text.to) tr.delete(text.from, text.to);
}

function tableAround($position: ResolvedPos): TextRange | null {
  const $cell = cellAround($position);
  return $cell && { from: $cell.before(-1), to: $cell.after(-1) };
}
