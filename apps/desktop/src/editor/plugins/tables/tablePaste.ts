/**
 * Cells that are pasted into a table go over its cells, from the caret on, and the table grows where they reach further. A
 * spreadsheet gives them as HTML; on a phone often only as lines with tabs.
 */
import { Fragment, type Node, type Schema, Slice } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { CellSelection, isInTable } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode, type MarkName, noteTypes } from '@/text/note-schema/note-types';
import { emptyCell, withoutMergedCells, wordsOf } from '../../schema/tables';
import { insertPastedSlice } from '../clipboard/insertPasted';
import { selectCell, selectedCells } from './tableCells';

/**
 * Sorts a paste by where the selection is and by what the slice holds. Outside a table, only
 * content with a table in it is handled here. Inside one, several cells are laid over the grid,
 * while a single cell or several blocks come down to their words. Each form of cells, be it a
 * table, loose rows, loose cells or lines with tabs, is first brought into the same row-by-row
 * contents. Whatever isn't handled answers false and is left to the editor's usual paste.
 */
export const tablePastePlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-table-paste'),
      props: {
        handlePaste: (view, { clipboardData }, slice) => {
          const { state } = view;
          const html = clipboardData?.getData('text/html') ?? '';
          // The editor's own HTML carries this attribute, so fonts and colours copied from a note
          // stay.
          const pasted = html.includes('data-pm-slice') ? slice : withoutSheetLook(slice);
          const text = clipboardData?.getData('text/plain') ?? '';
          if (!isInTable(state)) return pasteTable(view, pasted);
          // The parsed slice gives way to the plain text only where there is no HTML at all.
          const change = pasteIntoTable(state, html === '' ? sliceOfText(text, state.schema) : pasted);
          if (change) view.dispatch(change.scrollIntoView());
          return change !== null;
        },
      },
    }),
);

/** Null for a line, which is pasted as it is anywhere. */
function pasteIntoTable(state: EditorState, slice: Slice): Transaction | null {
  const { selection, tr } = state;
  const cells = cellsOf(slice);
  if (cells && !isOneCell(cells)) return pasteCells(state, cells);
  const words = wordsOf(slice.content);
  // The words become one pasted cell, which is then repeated over all the selected ones.
  if (selection instanceof CellSelection) {
    return pasteCells(state, [[Fragment.from(noteTypes(state).paragraph.create(null, words))]]);
  }
  const { childCount, firstChild } = slice.content;
  // A single text block or inline node counts as a line. An empty slice doesn't, nor does a table
  // of one cell, whose words replace the selection.
  const isLine = childCount === 1 && (firstChild?.isTextblock || firstChild?.isInline);
  return isLine ? null : tr.replaceSelection(new Slice(words, 0, 0));
}

function pasteTable(view: EditorView, slice: Slice): boolean {
  const { content } = slice;
  const isRows = roleOf(content.firstChild) === 'row';
  // Rows can arrive without their table, and get one here before the search for tables below.
  const blocks = isRows ? Fragment.from(noteTypes(view.state).table.create(null, content)) : content;
  if (!blocks.content.some((node) => isNode(node, 'table'))) return false;
  const cells = cellsOf(slice);
  if (cells && isOneCell(cells)) {
    insertPastedSlice(view, new Slice(wordsOf(content), 0, 0));
    return true;
  }
  // The text around it doesn't go on in a cell.
  const { openStart, openEnd } = Slice.maxOpen(blocks, false);
  // With false, the greatest opening stops at isolating nodes, and the smaller depth wins at each
  // end. Where 3 is given and 0 is possible, the slice is closed there.
  insertPastedSlice(view, new Slice(blocks, Math.min(slice.openStart, openStart), Math.min(slice.openEnd, openEnd)));
  return true;
}

/** Its text is what somebody copied, not a table. */
function isOneCell(cells: CellContents): boolean {
  return cells.flat().length === 1;
}

/** Spreadsheets give the font, size and colour of their grid with every cell: black text on a dark page, for one. */
function withoutSheetLook({ content, openStart, openEnd }: Slice): Slice {
  const strip = (node: Node): Node =>
    node.isInline
      ? node.mark(node.marks.filter(({ type }) => !SHEET_LOOK.has(type.name)))
      : node.copy(Fragment.from(node.children.map(strip)));
  // Only nodes with a table role are stripped. A paragraph beside the table keeps its look.
  const nodes = content.content.map((node) => (roleOf(node) ? strip(node) : node));
  return new Slice(Fragment.from(nodes), openStart, openEnd);
}

const SHEET_LOOK: ReadonlySet<string> = new Set<MarkName>(['fontFamily', 'fontSize', 'textColor']);

function roleOf(node: Node | null): unknown {
  return node?.type.spec['tableRole'];
}

function sliceOfText(text: string, schema: Schema): Slice {
  const { paragraph, table_cell: cell, table_row: row } = noteTypes({ schema });
  const line = (words: string) => paragraph.create(null, words ? schema.text(words) : null);
  // Blanks at the very end would make a row of their own: "a\tb" with a line break behind it gives
  // one row, not two.
  const lines = text.replace(/\s+$/, '').split(/\r?\n/);
  const nodes = lines.map((words) =>
    text.includes('\t')
      ? row.create(
          null,
          words.split('\t').map((part) => cell.create(null, line(part.trim()))),
        )
      : line(words.trim()),
  );
  return new Slice(Fragment.from(nodes), 0, 0);
}

/** What each cell holds, row by row. */
type CellContents = readonly (readonly Fragment[])[];

/** Null for anything but cells. */
function cellsOf({ content }: Slice): CellContents | null {
  const { firstChild } = content;
  // A table with something behind it isn't only cells, but several loose rows are, and they pass.
  if (!firstChild || (content.childCount > 1 && roleOf(firstChild) === 'table')) return null;
  const { table, table_row: row } = noteTypes(firstChild.type);
  switch (roleOf(firstChild)) {
    case 'table':
      return withoutMergedCells(firstChild).children.map(({ children }) => children.map((cell) => cell.content));
    case 'row':
      // Cells are wrapped in a row and rows in a table, so each form ends in the table case, where
      // merged cells are taken apart.
      return cellsOf(new Slice(Fragment.from(table.create(null, content)), 0, 0));
    case 'cell':
    case 'header_cell':
      return cellsOf(new Slice(Fragment.from(row.create(null, content)), 0, 0));
    default:
      return null;
  }
}

/** Selected cells beyond the pasted ones are filled with them again. */
function pasteCells(state: EditorState, pasted: CellContents): Transaction | null {
  const cells = selectedCells(state);
  if (!cells) return null;
  const { map, tableStart, top, left } = cells;
  const table = withoutMergedCells(cells.table);
  const pastedWidth = pasted.reduce((most, row) => Math.max(most, row.length), 1);
  // Top and left are inside the area, bottom and right just behind it. Two rows pasted at row 2 of
  // a table with three rows give a bottom of 4, and the table grows by one row.
  const bottom = Math.max(cells.bottom, top + pasted.length);
  const right = Math.max(cells.right, left + pastedWidth);
  const newRow = noteTypes(state).table_row.create();
  const rows = Array.from({ length: Math.max(map.height, bottom) }, (_, rowIndex) => {
    const row = table.maybeChild(rowIndex) ?? newRow;
    const isPasted = rowIndex >= top && rowIndex < bottom;
    const filled = Array.from({ length: Math.max(map.width, right) }, (__, column) => {
      const cell = row.maybeChild(column) ?? emptyCell(row);
      if (!isPasted || column < left || column >= right) return cell;
      // The remainder repeats the pasted cells: rows 1 to 3 filled from two pasted rows take 0, 1
      // and 0. The widest row sets the width, so a shorter one has nothing for its last columns,
      // and those cells are emptied, not kept.
      const content = pasted[(rowIndex - top) % pasted.length]?.[(column - left) % pastedWidth];
      // Copying the cell that is there keeps its type and attributes. Only the content is new.
      return content ? cell.copy(content) : emptyCell(row);
    });
    return row.copy(Fragment.from(filled));
  });
  // The end is measured on the table in the document, since the copy without merged cells can have
  // another size.
  const tr = state.tr.replaceWith(tableStart, tableStart + cells.table.content.size, rows);
  return selectCell(tr, tableStart, bottom - 1, right - 1);
}
