/**
 * Shows what the formulas of tables give, and never writes it into the note. A change costs only the table that it is in,
 * and there only the cells that look different afterwards.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import { cellAround } from '@milkdown/kit/prose/tables';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { changedRangesOfTransaction } from '../../document/changed-ranges';
import { formulaDecorations, lookOf } from './formulaDecorations';
import { tablesInRanges } from './tablesInRanges';

/**
 * The plugin's state is one set of decorations for the whole document. It is built once from all
 * tables, then moved along with each change and compared anew only in the tables that the change
 * reaches. The view gets that set by way of a last step, which may add a mark for the cell with
 * the caret and leaves the stored set as it is.
 */
const KEY = new PluginKey<DecorationSet>('qv-table-formula');

export const tableFormulaPlugin = $prose(
  () =>
    new Plugin<DecorationSet>({
      key: KEY,
      state: {
        init: (_config, { doc }) => decorateTables(DecorationSet.empty, doc, [{ from: 0, to: doc.content.size }]),
        // Mapping comes first, so that old decorations are looked up at positions of the new
        // document.
        apply: (tr, shown) =>
          tr.docChanged
            ? decorateTables(shown.map(tr.mapping, tr.doc), tr.doc, changedRangesOfTransaction(tr, tr.doc))
            : shown,
      },
      props: { decorations: withActiveCell },
    }),
);

function decorateTables(shown: DecorationSet, doc: Node, ranges: readonly TextRange[]): DecorationSet {
  let decorations = shown;
  for (const { node, position } of tablesInRanges(doc, ranges)) {
    const stale = new Map(
      decorations
        .find(position + 1, position + node.nodeSize - 1)
        .map((decoration) => [lookOf(decoration), decoration]),
    );
    // Deleting from the map answers true for a look that is already shown, so one pass settles
    // both sides. With A and B shown and B and C wanted, B stays untouched, C is added and A is
    // left over to be removed.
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
  // A cell without formula decorations gets no mark. The range stays inside the cell's borders,
  // because the search also finds what merely touches its ends, such as a decoration on the cell
  // before.
  if (shown.find(position + 1, end - 1).length === 0) return shown;
  return shown.add(doc, [Decoration.node(position, end, { class: 'qv-td-active' })]);
}
