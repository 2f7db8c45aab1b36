/**
 * Keys and selections in tables. The framework selects cells; here text can be selected over the border of a table, too,
 * and rows that end early are filled at their end, where no cell changes its column.
 */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { type Command, type EditorState, Plugin, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { fixTables, goToNextCell, isInTable, tableEditing, TableMap } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { changedRangesOfTransactions } from '../../document/changed-ranges';
import { emptyCell } from './tableCells';
import { addRow } from './tableShape';
import { tablesInRanges } from './tablesInRanges';
import { crossesTableBorder, isTextAcrossCells, TextAcrossCells } from './textAcrossCells';

export const tableEditingPlugin = $prose(() => {
  const framework = tableEditing({ allowTableNodeSelection: true });
  const { props = {}, appendTransaction } = framework.spec;
  return new Plugin({
    ...framework.spec,
    props: {
      ...props,
      handleKeyDown: (view, event) => {
        if (view.composing) return false;
        return (
          handleKeys(view, event) || (isForCells(view, event) && props.handleKeyDown?.call(framework, view, event))
        );
      },
      handleDOMEvents: { ...props.handleDOMEvents, beforeinput: replaceAcrossCells },
    },
    appendTransaction: (transactions, before, state) => {
      const filled = fillShortRows(transactions, state);
      if (filled) return filled;
      const { selection } = state;
      // The framework would take such a selection back into one cell.
      const repaired = crossesTableBorder(selection)
        ? fixTables(state, before)
        : appendTransaction?.call(framework, transactions, before, state);
      if (repaired || !isTextAcrossCells(selection) || selection instanceof TextAcrossCells) return repaired;
      return state.tr.setSelection(new TextAcrossCells(selection.$anchor, selection.$head));
    },
  });
});

const nextCell: Command = chainCommands(goToNextCell(1), (state, dispatch) => {
  const added = isInTable(state) ? addRow(state, true, 0) : null;
  if (added) dispatch?.(added);
  return added !== null;
});

/** From the first cell the key would lead out of the note, and the next letters with it. */
const previousCell: Command = chainCommands(goToNextCell(-1), isInTable);

const handleKeys = keydownHandler({
  Tab: nextCell,
  'Mod-]': nextCell,
  'Shift-Tab': previousCell,
  'Mod-[': previousCell,
});

/** With Shift the framework would select cells, although the selection began elsewhere. */
function isForCells({ state: { selection } }: EditorView, { key, shiftKey }: KeyboardEvent): boolean {
  if (!key.startsWith('Arrow') || !(selection instanceof TextSelection) || selection.empty) return true;
  return shiftKey && !isTextAcrossCells(selection);
}

/** A phone keyboard presses no keys: the browser would change the page by itself. */
function replaceAcrossCells(view: EditorView, event: InputEvent): boolean {
  const { inputType, data } = event;
  const isDeletion = inputType.startsWith('delete');
  if (!(view.state.selection instanceof TextAcrossCells) || view.composing || !event.cancelable) return false;
  if (!isDeletion && (inputType !== 'insertText' || !data)) return false;
  event.preventDefault();
  view.dispatch(view.state.tr.insertText(isDeletion ? '' : (data ?? '')).scrollIntoView());
  return true;
}

/** Rows that Markdown gave are full already; those of other pages may not be. */
function fillShortRows(transactions: readonly Transaction[], { doc, tr }: EditorState): Transaction | null {
  for (const { node: table, position } of tablesInRanges(doc, changedRangesOfTransactions(transactions, doc))) {
    const missing = new Map<number, number>();
    for (const problem of TableMap.get(table).problems ?? []) {
      if (problem.type === 'missing') missing.set(problem.row, problem.n);
    }
    if (missing.size === 0) continue;
    table.forEach((row, offset, index) => {
      const end = tr.mapping.map(position + 1 + offset + row.nodeSize - 1);
      const cells = Array.from({ length: missing.get(index) ?? 0 }, () => emptyCell(row));
      if (cells.length > 0) tr.insert(end, cells);
    });
  }
  return tr.docChanged ? tr : null;
}
