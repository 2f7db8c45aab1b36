/** Keys that lead from cell to cell, and out of a table. */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, TextSelection } from '@milkdown/kit/prose/state';
import { CellSelection, goToNextCell, isInTable } from '@milkdown/kit/prose/tables';
import { editorKeymapKeys } from '@/foundation/shortcuts/bindings';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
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
  Enter: chainCommands(toNewLineAbove, staySelected),
  ...Object.fromEntries(editorKeymapKeys('editor.tableExit').map((key) => [key, leaveTable])),
});
