/** Keys that lead from cell to cell, and out of a table. */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, Selection, TextSelection } from '@milkdown/kit/prose/state';
import { CellSelection, goToNextCell, isInTable } from '@milkdown/kit/prose/tables';
import { editorKeymapKeys } from '@/foundation/shortcuts/bindings';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { depthAround } from '../../document/depth-around';
import { selectedCells } from './table-cells';
import { addRow } from './table-shape';

const toNextCell: Command = chainCommands(goToNextCell(1), (state, dispatch) => {
  const added = addRow(state, true, 0);
  if (added) dispatch?.(added);
  return added !== null;
});

/** From the first cell the key would lead out of the note, and the next letters with it. */
const toPreviousCell: Command = chainCommands(goToNextCell(-1), isInTable);

/** Before the first letter of a table that begins the note: a phone has no other way to write above it. */
const toNewLineAbove: Command = (state, dispatch) => {
  const cells = selectedCells(state);
  const { selection, doc, tr } = state;
  const start = (cells?.tableStart ?? 1) - 1;
  const isAtStart = cells?.top === 0 && cells.left === 0 && selection.empty && selection.from === start + 4;
  if (!isAtStart || selection.$from.parent.childCount === 0 || doc.resolve(start).nodeBefore) return false;
  tr.insert(start, noteTypes(state).paragraph.create());
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, start + 1)).scrollIntoView());
  return true;
};

/**
 * Into the cell at that side. The framework takes every table and text for one that begins at the left: the caret would go back
 * from the end of any other, or never leave it.
 */
const toSide =
  (side: 'left' | 'right'): Command =>
  ({ selection, doc, tr }, dispatch, view) => {
    const { $head, empty } = selection;
    const depth = depthAround($head, (node) => isNode(node, 'table_cell') || isNode(node, 'table_header'));
    if (!view || !empty || depth === 0 || !view.endOfTextblock(side)) return false;
    const isReversed = (position: number) => {
      const element = view.nodeDOM(position);
      return element instanceof Element && getComputedStyle(element).direction === 'rtl';
    };
    const isTableReversed = isReversed($head.before(depth));
    if (!isTableReversed && !isReversed($head.before())) return false;
    const step = (side === 'left') === isTableReversed ? 1 : -1;
    const lineBehind = $head.node(depth).maybeChild($head.index(depth) + step);
    if (lineBehind) return false;
    const edge = step > 0 ? $head.after(depth) : $head.before(depth);
    dispatch?.(tr.setSelection(Selection.near(doc.resolve(edge), step)).scrollIntoView());
    return true;
  };

/** In a text the key parts paragraphs, as elsewhere; a border between selected cells is none. */
const staySelected: Command = ({ selection }) => selection instanceof CellSelection;

/** Into the empty line below, which is made where none is. */
const leaveTable: Command = (state, dispatch) => {
  const cells = selectedCells(state);
  if (!cells) return false;
  const { doc, tr } = state;
  const end = cells.tableStart + cells.table.content.size + 1;
  const below = doc.resolve(end).nodeAfter;
  if (!isNode(below, 'paragraph') || below.childCount > 0) tr.insert(end, noteTypes(state).paragraph.create());
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, end + 1)).scrollIntoView());
  return true;
};

export const handleTableKeys = keydownHandler({
  Tab: toNextCell,
  'Mod-]': toNextCell,
  'Shift-Tab': toPreviousCell,
  'Mod-[': toPreviousCell,
  ArrowLeft: toSide('left'),
  ArrowRight: toSide('right'),
  Enter: chainCommands(toNewLineAbove, staySelected),
  ...Object.fromEntries(editorKeymapKeys('editor.tableExit').map((key) => [key, leaveTable])),
});
