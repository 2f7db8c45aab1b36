/**
 * Shows what the formulas of tables give, and never writes it into the note. A change costs only the table that it is in,
 * and there only the cells that look different afterwards.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { cellAround } from '@milkdown/kit/prose/tables';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { calculatesAlike } from '@/domain/table-formulas/calculate-table';
import { isNode } from '@/text/note-schema/note-types';
import { tableTexts } from '@/text/tables/table-texts';
import { changedRangesOfTransaction, stepsStayInTextblocks } from '../../document/changed-ranges';
import type { BlockAt } from '../../document/selected-blocks';
import { formulaDecorations, lookOf } from './formula-decorations';
import { tablesInRanges } from './tables-in-ranges';

const KEY = new PluginKey<DecorationSet>('qv-table-formula');

export const tableFormulaPlugin = $prose(
  () =>
    new Plugin<DecorationSet>({
      key: KEY,
      state: {
        init: (_config, { doc }) =>
          decorateTables(DecorationSet.empty, doc, tablesInRanges(doc, [{ from: 0, to: doc.content.size }])),
        apply: (tr, shown) => {
          if (!tr.docChanged) return shown;
          const tables = tablesInRanges(tr.doc, changedRangesOfTransaction(tr, tr.doc));
          return decorateTables(
            shown.map(tr.mapping, tr.doc),
            tr.doc,
            tables.filter((table) => !showsSameResults(tr, table)),
          );
        },
      },
      props: { decorations: withActiveCell },
    }),
);

/** Whether a change leaves all results as they are: most letters go into words that no formula reads. */
function showsSameResults(tr: Transaction, { node, position }: BlockAt): boolean {
  if (!stepsStayInTextblocks(tr)) return false;
  const before = tr.before.nodeAt(tr.mapping.invert().map(position));
  return isNode(before, 'table') && calculatesAlike(tableTexts(before), tableTexts(node));
}

function decorateTables(shown: DecorationSet, doc: Node, tables: readonly BlockAt[]): DecorationSet {
  let decorations = shown;
  for (const { node, position } of tables) {
    const stale = new Map(
      decorations
        .find(position + 1, position + node.nodeSize - 1)
        .map((decoration) => [lookOf(decoration), decoration]),
    );
    const missing = formulaDecorations(node, position).filter((decoration) => !stale.delete(lookOf(decoration)));
    if (stale.size > 0) decorations = decorations.remove([...stale.values()]);
    if (missing.length > 0) decorations = decorations.add(doc, missing);
  }
  return decorations;
}

/** Where the caret is, the formula matters more than its value. */
function withActiveCell(state: EditorState): DecorationSet | undefined {
  const shown = KEY.getState(state);
  const { doc, selection } = state;
  const position = selection instanceof TextSelection ? cellAround(selection.$head)?.pos : undefined;
  if (!shown || position === undefined) return shown;
  const end = position + (doc.nodeAt(position)?.nodeSize ?? 0);
  if (shown.find(position + 1, end - 1).length === 0) return shown;
  return shown.add(doc, [Decoration.node(position, end, { class: 'qv-td-active' })]);
}
