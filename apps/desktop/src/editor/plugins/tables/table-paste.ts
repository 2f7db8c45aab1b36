/**
 * Cells that are pasted into a table go over its cells, from the caret on, and the table grows where they reach further. A
 * spreadsheet gives them as HTML; on a phone often only as lines with tabs.
 */
import { Fragment, type Node, type Schema, Slice } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { CellSelection, isInTable } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode, type MarkName, noteTypes } from '@/text/note-schema/note-types';
import { asCellText, emptyCell, paragraphsOf, withoutMergedCells } from '../../schema/tables';
import { insertPastedSlice } from '../clipboard/insert-pasted';
import { selectCell, selectedCells } from './table-cells';

export const tablePastePlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-table-paste'),
      props: {
        handlePaste: (view, { clipboardData }, slice) => {
          const { state } = view;
          const html = clipboardData?.getData('text/html') ?? '';
          const pasted = html.includes('data-pm-slice') ? slice : withoutSheetLook(slice);
          const text = clipboardData?.getData('text/plain') ?? '';
          if (!isInTable(state)) return pasteTable(view, pasted);
          const change = pasteIntoTable(state, html === '' ? sliceOfText(text, state.schema) : pasted);
          if (change) view.dispatch(change.scrollIntoView());
          return change !== null;
        },
      },
    }),
);

/** Null for a line, which is pasted as it is anywhere. */
function pasteIntoTable(state: EditorState, slice: Slice): Transaction | null {
  const { schema, selection, tr } = state;
  const cells = cellsOf(slice);
  if (cells && !isOneCell(cells)) return (opensInText(slice) && addToCells(state, cells)) || pasteCells(state, cells);
  if (selection instanceof CellSelection) return pasteCells(state, [[paragraphsOf(slice.content, schema)]]);
  const { childCount, firstChild } = slice.content;
  const isLine = firstChild?.isInline || (childCount === 1 && firstChild?.isTextblock);
  return isLine ? null : tr.replaceSelection(asCellText(slice.content, schema));
}

function pasteTable(view: EditorView, slice: Slice): boolean {
  const { content } = slice;
  const isRows = roleOf(content.firstChild) === 'row';
  const blocks = isRows ? Fragment.from(noteTypes(view.state).table.create(null, content)) : content;
  if (!blocks.content.some((node) => isNode(node, 'table'))) return false;
  const cells = cellsOf(slice);
  if (cells && isOneCell(cells)) {
    insertPastedSlice(view, asCellText(content, view.state.schema));
    return true;
  }
  // The text around it doesn't go on in a cell.
  const { openStart, openEnd } = Slice.maxOpen(blocks, false);
  insertPastedSlice(view, new Slice(blocks, Math.min(slice.openStart, openStart), Math.min(slice.openEnd, openEnd)));
  return true;
}

/** Whether a single cell was copied, which is pasted as text and not as a table. */
function isOneCell(cells: CellContents): boolean {
  return cells.flat().length === 1;
}

/** Spreadsheets give the font, size and colour of their grid with every cell: black text on a dark page, for one. */
function withoutSheetLook({ content, openStart, openEnd }: Slice): Slice {
  const strip = (node: Node): Node =>
    node.isInline
      ? node.mark(node.marks.filter(({ type }) => !SHEET_LOOK.has(type.name)))
      : node.copy(Fragment.from(node.children.map(strip)));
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
  const lines = text.replace(/(?<!\s)\s+$/, '').split(/\r?\n/);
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
  if (!firstChild || (content.childCount > 1 && roleOf(firstChild) === 'table')) return null;
  const { table, table_row: row } = noteTypes(firstChild.type);
  switch (roleOf(firstChild)) {
    case 'table':
      return withoutMergedCells(firstChild).children.map(({ children }) => children.map((cell) => cell.content));
    case 'row':
      return cellsOf(new Slice(Fragment.from(table.create(null, content)), 0, 0));
    case 'cell':
    case 'header_cell':
      return cellsOf(new Slice(Fragment.from(row.create(null, content)), 0, 0));
    default:
      return null;
  }
}

/** Whether it begins in the midst of a text, as what was selected from one cell into another does. */
function opensInText({ content, openStart }: Slice): boolean {
  let node = content.firstChild;
  for (let depth = 1; depth < openStart; depth += 1) node = node?.firstChild ?? null;
  return openStart > 0 && node?.isTextblock === true;
}

/**
 * Puts each text before that of a cell, from the caret on, so that nothing is written over and what was cut comes back.
 * Null where the table has too few cells.
 */
function addToCells(state: EditorState, pasted: CellContents): Transaction | null {
  const cells = selectedCells(state);
  if (!cells || !state.selection.empty) return null;
  const { map, table, tableStart, top, left } = cells;
  const { tr } = state;
  const texts = pasted.flatMap((row, index) =>
    row.map((content, column) => ({ content, row: top + index, column: index === 0 ? left + column : column })),
  );
  if (texts.some(({ row, column }) => row >= map.height || column >= map.width)) return null;
  const places = texts.map(({ row, column }) => tableStart + map.positionAt(row, column, table) + 2);
  texts.forEach(({ content }, index) => {
    const place = tr.mapping.map(index === 0 ? state.selection.from : (places[index] ?? 0));
    const text = new Slice(content, 1, 1);
    tr.replace(place, place, text).setSelection(TextSelection.near(tr.doc.resolve(place + text.size), -1));
  });
  return tr;
}

/** Selected cells beyond the pasted ones are filled with them again. */
function pasteCells(state: EditorState, pasted: CellContents): Transaction | null {
  const cells = selectedCells(state);
  if (!cells) return null;
  const { map, tableStart, top, left } = cells;
  const table = withoutMergedCells(cells.table);
  const pastedWidth = pasted.reduce((most, row) => Math.max(most, row.length), 1);
  const bottom = Math.max(cells.bottom, top + pasted.length);
  const right = Math.max(cells.right, left + pastedWidth);
  const newRow = noteTypes(state).table_row.create();
  const rows = Array.from({ length: Math.max(map.height, bottom) }, (_, rowIndex) => {
    const row = table.maybeChild(rowIndex) ?? newRow;
    const isPasted = rowIndex >= top && rowIndex < bottom;
    const filled = Array.from({ length: Math.max(map.width, right) }, (__, column) => {
      const cell = row.maybeChild(column) ?? emptyCell(row);
      if (!isPasted || column < left || column >= right) return cell;
      const content = pasted[(rowIndex - top) % pasted.length]?.[(column - left) % pastedWidth];
      return content ? cell.copy(content) : emptyCell(row);
    });
    return row.copy(Fragment.from(filled));
  });
  const tr = state.tr.replaceWith(tableStart, tableStart + cells.table.content.size, rows);
  return selectCell(tr, tableStart, bottom - 1, right - 1);
}
