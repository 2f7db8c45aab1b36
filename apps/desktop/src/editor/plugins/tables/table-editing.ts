/**
 * The framework's tables, but text can be selected over their border, too, what is typed over several cells leaves each in
 * its place, and rows that end early are filled at their end.
 */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { tableKeymap } from '@milkdown/kit/preset/gfm';
import { type EditorState, Plugin, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { CellSelection, fixTables, tableEditing, TableMap } from '@milkdown/kit/prose/tables';
import { AttrStep, StepMap } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { changedRangesOfTransactions } from '../../document/changed-ranges';
import { isOneWordTyped } from '../../document/word-typed';
import { emptyCell } from '../../schema/tables';
import { handleTableKeys } from './table-keys';
import { tablesInRanges } from './tables-in-ranges';
import { acrossCells, crossesTableBorder, isTextAcrossCells } from './text-across-cells';

const editingPlugin = $prose(() => {
  const framework = tableEditing({ allowTableNodeSelection: true });
  const { props = {}, appendTransaction } = framework.spec;
  const repair = (transactions: readonly Transaction[], before: EditorState, state: EditorState) => {
    // The framework would compare all blocks of the note with those before.
    if (transactions.every(isFormatAlone)) return null;
    const filled = fillShortRows(transactions, state);
    if (filled) return filled;
    // The framework would take such a selection back into one cell.
    if (crossesTableBorder(state.selection)) return fixTables(state, before);
    return appendTransaction?.call(framework, transactions, before, state);
  };
  return new Plugin({
    ...framework.spec,
    props: {
      ...props,
      handleKeyDown: (view, event) => {
        if (view.composing) return false;
        return (
          handleTableKeys(view, event) ||
          (isForCells(view, event) && props.handleKeyDown?.call(framework, view, event)) ||
          isBeyondCells(view, event)
        );
      },
    },
    appendTransaction: (transactions, before, state) => {
      if (isOneWordTyped(transactions)) return null;
      const repaired = repair(transactions, before, state);
      const selection = acrossCells((repaired ?? state).selection);
      return selection ? (repaired ?? state.tr).setSelection(selection) : repaired;
    },
  });
});

/** With the framework's own key, Enter would leave the table. */
const withoutFrameworkExit: MilkdownPlugin = (ctx) => {
  ctx.update(tableKeymap.key, (keys) => ({ ...keys, ExitTable: { shortcuts: [] } }));
  return () => {};
};

export const tableEditingPlugin = [withoutFrameworkExit, editingPlugin];

/**
 * Whether the framework may handle the key. With Shift it would turn a text selection across cells into selected cells.
 */
function isForCells({ state: { selection } }: EditorView, { key, shiftKey }: KeyboardEvent): boolean {
  if (!key.startsWith('Arrow') || !(selection instanceof TextSelection) || selection.empty) return true;
  return shiftKey && !isTextAcrossCells(selection);
}

/** The last selected cell has no neighbour there. The browser would select text elsewhere, and the next key delete it. */
function isBeyondCells({ state: { selection } }: EditorView, { key, shiftKey }: KeyboardEvent): boolean {
  return shiftKey && key.startsWith('Arrow') && selection instanceof CellSelection;
}

function isFormatAlone({ selectionSet, steps }: Transaction): boolean {
  const isFormat = steps.every((step) => step.getMap() === StepMap.empty && !(step instanceof AttrStep));
  return isFormat && steps.length > 0 && !selectionSet;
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
      const end = tr.mapping.map(position + offset + row.nodeSize);
      const cells = Array.from({ length: missing.get(index) ?? 0 }, () => emptyCell(row));
      if (cells.length > 0) tr.insert(end, cells);
    });
  }
  return tr.docChanged ? tr : null;
}
