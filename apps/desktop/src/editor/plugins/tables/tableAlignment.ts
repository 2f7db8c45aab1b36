/** Cells follow the alignment of their header, the only one that Markdown can keep. */
import { PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { attributesOf, setAttributes } from '@/text/note-schema/note-types';
import { upkeepPlugin } from '../upkeepPlugin';
import { tablesInRanges } from './tablesInRanges';

export const tableAlignmentPlugin = $prose(() =>
  upkeepPlugin(new PluginKey('qv-table-alignment'), ({ ranges, state: { doc, tr } }) => {
    for (const { node: table, position } of tablesInRanges(doc, ranges)) {
      const alignments =
        table.firstChild?.children.map((header) => attributesOf(header, 'table_header').alignment) ?? [];
      table.forEach((row, rowOffset, rowIndex) => {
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
    return tr;
  }),
);
