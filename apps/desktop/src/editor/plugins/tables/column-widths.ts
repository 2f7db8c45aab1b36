/** The widths of a table's columns, in pixels. They last while the note is open: Markdown has no place for them. */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { cellAround, TableMap, type TableRect, updateColumnsOnResize } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import { attributesOf, setAttributes } from '@/text/note-schema/note-types';
import { selectedCells } from './table-cells';

/** Assumed for a cell without a width of its own. */
export const TABLE_CELL_MIN_WIDTH = 100;

const MIN_COLUMN_WIDTH = 56;
const MAX_FIT_WIDTH = 520;
const FIT_PADDING = 26;
const DOUBLE_CLICK_REACH = 10;

type Table = Pick<TableRect, 'map' | 'table' | 'tableStart'>;

/** By column; a column without an entry stays as it is. */
export type ColumnWidths = ReadonlyMap<number, number>;

/** Makes all columns as wide as their longest line, within reason. */
export function fitAllColumns(view: EditorView): void {
  const cells = selectedCells(view.state);
  if (cells) applyColumnWidths(view, cells, fitWidths(view, cells, [...Array(cells.map.width).keys()]));
}

export function setUniformColumns(view: EditorView): void {
  const cells = selectedCells(view.state);
  if (!cells) return;
  const { width } = cells.map;
  const space = tableElement(view, cells.tableStart)?.parentElement?.clientWidth || MAX_FIT_WIDTH;
  const share = Math.max(MIN_COLUMN_WIDTH, Math.floor(space / width));
  applyColumnWidths(view, cells, new Map(Array.from({ length: width }, (_, column) => [column, share])));
}

/** Sets the width of the selected columns. */
export function setSelectedWidths(view: EditorView, width: number): void {
  const cells = selectedCells(view.state);
  if (!cells) return;
  const columns = Array.from({ length: cells.right - cells.left }, (_, index) => cells.left + index);
  applyColumnWidths(view, cells, new Map(columns.map((column) => [column, width])));
}

/** Fits the column whose right border was clicked. */
export function fitColumnOnDoubleClick(view: EditorView, event: MouseEvent): boolean {
  const element = event.target instanceof Element ? event.target.closest('td, th') : null;
  const box = element?.getBoundingClientRect();
  if (!element || !box || event.clientX < box.right - DOUBLE_CLICK_REACH) return false;
  const cell = cellAround(view.state.doc.resolve(view.posAtDOM(element, 0)));
  if (!cell) return false;
  const table = tableAt(view, cell.start(-1));
  const column = table.map.colCount(cell.pos - table.tableStart);
  applyColumnWidths(view, table, fitWidths(view, table, [column]));
  event.preventDefault();
  return true;
}

export function tableAt({ state }: EditorView, tableStart: number): Table {
  const table = state.doc.resolve(tableStart).parent;
  return { table, tableStart, map: TableMap.get(table) };
}

export function tableElement(view: EditorView, tableStart: number): HTMLTableElement | null {
  const element = view.nodeDOM(tableStart - 1);
  return element instanceof Element ? element.querySelector('table') : null;
}

function applyColumnWidths(view: EditorView, table: Table, widths: ColumnWidths): void {
  const transaction = withColumnWidths(view.state.tr, table, widths);
  if (transaction.docChanged) view.dispatch(transaction);
  view.focus();
}

export function withColumnWidths(
  tr: Transaction,
  { map, table, tableStart }: Table,
  widths: ColumnWidths,
): Transaction {
  for (const position of new Set(map.map)) {
    const cell = table.nodeAt(position);
    const colwidth = cell && changedWidths(cell, map.colCount(position), widths);
    if (colwidth) setAttributes(tr, tableStart + position, 'table_cell', { colwidth });
  }
  return tr;
}

/** Shows widths that aren't in the note yet. The framework looks at the first row alone. */
export function previewColumnWidths(view: EditorView, { table, tableStart }: Table, widths: ColumnWidths): void {
  const element = tableElement(view, tableStart);
  const [columns, row] = [element?.querySelector('colgroup'), table.firstChild];
  if (!element || !columns || !row) return;
  let column = 0;
  const cells = row.children.map((cell) => {
    const shown = attributesOf(cell, 'table_cell');
    const colwidth = changedWidths(cell, column, widths) ?? shown.colwidth;
    column += Number(shown.colspan);
    return cell.type.create({ ...cell.attrs, colwidth }, cell.content);
  });
  const shown = table.copy(Fragment.from(row.copy(Fragment.from(cells))));
  updateColumnsOnResize(shown, columns, element, TABLE_CELL_MIN_WIDTH);
  markFixedWidth(element);
}

/** For the style sheet: such a table doesn't fill the line. */
export function markFixedWidth(table: HTMLTableElement): void {
  table.parentElement?.classList.toggle('qv-table-fixed', table.style.width !== '');
}

function changedWidths(cell: Node, first: number, widths: ColumnWidths): readonly number[] | null {
  const { colwidth, colspan } = attributesOf(cell, 'table_cell');
  const before = (colwidth ?? Array(Number(colspan)).fill(0)) as readonly number[];
  const after = before.map((width, offset) => widths.get(first + offset) ?? width);
  return after.some((width, offset) => width !== before[offset]) ? after : null;
}

/** The longest line of each column, with its value. */
function fitWidths(view: EditorView, { map, tableStart }: Table, columns: readonly number[]): ColumnWidths {
  return new Map(
    columns.map((column) => {
      const cells = map.cellsInRect({ left: column, right: column + 1, top: 0, bottom: map.height });
      const widths = cells.map((position) => lineWidth(view.nodeDOM(tableStart + position)));
      const widest = Math.ceil(Math.max(0, ...widths)) + FIT_PADDING;
      return [column, clamp(widest, MIN_COLUMN_WIDTH, MAX_FIT_WIDTH)];
    }),
  );
}

/** The width of a cell's longest paragraph, as if none was wrapped. */
function lineWidth(cell: globalThis.Node | null): number {
  if (!cell) return 0;
  const texts = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  let [widest, width] = [0, 0];
  let line: Element | null = null;
  while (texts.nextNode()) {
    // The value of a formula stands behind the last paragraph.
    const paragraph: Element | null = texts.currentNode.parentElement?.closest('p') ?? line;
    if (paragraph !== line) width = 0;
    line = paragraph;
    range.selectNodeContents(texts.currentNode);
    for (const box of range.getClientRects()) width += box.width;
    widest = Math.max(widest, width);
  }
  return widest;
}
