/**
 * Opens a fold as soon as the selection lands in it, by a search or an undo: nobody writes or deletes what can't be seen.
 * A selection that takes in the heading with all that it hides leaves it folded.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { NodeSelection, Plugin, PluginKey, type Selection, TextSelection } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import {
  foldedRanges,
  foldHolds,
  foldHoldsLiveCapture,
  type FoldRange,
  unfoldHeadingAt,
} from '@/text/heading-fold/ranges';
import { mayHideSelection } from './fold-state';

export const foldRevealPlugin = () =>
  new Plugin({
    key: new PluginKey('qv-heading-fold-reveal'),
    view: () => ({
      update: (view, before) => {
        const { state } = view;
        const isSame = state.doc === before.doc && state.selection.eq(before.selection);
        if (isSame || view.composing || !mayHideSelection(state)) return;
        const { doc, tr, selection } = state;
        for (const fold of foldedRanges(doc)) {
          if (hidesSelection(doc, fold, selection)) unfoldHeadingAt(tr, fold.pos);
        }
        // Undo would fold the heading over the selection, which would open it again, and never get any further.
        if (tr.docChanged) view.dispatch(tr.setMeta('addToHistory', false));
      },
    }),
  });

function hidesSelection(doc: Node, fold: FoldRange, selection: Selection): boolean {
  if (selection.empty || selection instanceof NodeSelection) return foldHolds(fold, selection);
  const { from, to } = wholeBlocks(selection);
  if (to <= fold.from || fold.to <= from) return false;
  const isWhole = from <= fold.pos && fold.to <= to;
  return isWhole ? foldHoldsLiveCapture(doc, fold) : selection instanceof TextSelection;
}

/** The range with all blocks whose whole text is selected. */
function wholeBlocks({ $from, $to }: Selection): TextRange {
  let [from, to] = [$from.pos, $to.pos];
  for (let depth = $from.depth; depth > 0 && from === $from.start(depth); depth -= 1) from -= 1;
  for (let depth = $to.depth; depth > 0 && to === $to.end(depth); depth -= 1) to += 1;
  return { from, to };
}
