/**
 * Keeps tables as Markdown can hold them: the first row is the header, the only one, and cells follow its alignment. Tables of
 * office documents are stored as HTML and stay as they are.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { attributesOf, isNode, noteTypes, setAttributes } from '@/text/note-schema/note-types';
import type { BlockAt } from '../../document/selected-blocks';
import { isOfficeTable } from '../../schema/tables';
import { upkeepPlugin } from '../upkeep-plugin';
import { tablesInRanges } from './tables-in-ranges';

export const tableUpkeepPlugin = $prose(() =>
  upkeepPlugin(new PluginKey('qv-table-upkeep'), ({ ranges, state: { doc, selection, tr } }) => {
    const tables = tablesInRanges(doc, ranges).filter(({ node }) => !isOfficeTable(node));
    for (const table of tables) placeHeader(tr, table);
    // New rows are as long as the old ones, so the caret's place is still there.
    if (tr.docChanged) tr.setSelection(selection.getBookmark().resolve(tr.doc));
    for (const { position } of tables) alignCells(tr, position);
    return tr;
  }),
);

function placeHeader(tr: Transaction, { node: table, position }: BlockAt): void {
  const {
    table_header_row: headerRow,
    table_row: plainRow,
    table_header: header,
    table_cell: cell,
  } = noteTypes(tr.doc.type);
  table.forEach((row, offset, index) => {
    const isHeader = index === 0;
    if (isNode(row, 'table_header_row') === isHeader) return;
    const cells = row.children.map(({ attrs, content }) => (isHeader ? header : cell).create(attrs, content));
    const start = position + 1 + offset;
    tr.replaceWith(start, start + row.nodeSize, (isHeader ? headerRow : plainRow).create(null, Fragment.from(cells)));
  });
}

function alignCells(tr: Transaction, position: number): void {
  const table: Node | null = tr.doc.nodeAt(position);
  const alignments = table?.firstChild?.children.map((cell) => attributesOf(cell, 'table_header').alignment) ?? [];
  table?.forEach((row, rowOffset, rowIndex) => {
    row.forEach((cell, cellOffset, column) => {
      const isOwn =
        rowIndex === 0 ||
        column >= alignments.length ||
        attributesOf(cell, 'table_cell').alignment === alignments[column];
      if (isOwn) return;
      const start = position + rowOffset + cellOffset + 2;
      setAttributes(tr, start, 'table_cell', { alignment: alignments[column] });
    });
  });
}
