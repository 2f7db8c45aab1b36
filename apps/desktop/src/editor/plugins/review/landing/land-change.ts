/** Brings an accepted change into the note: as a step of its own for undo, and into sight. */
import { closeHistory } from '@milkdown/kit/prose/history';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { REVEAL_FOLDED_CHANGE_META } from '@/domain/transaction-meta';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';
import { changedRangesOfTransaction, findChangedRange } from '../../../document/changed-ranges';
import { applyBesideTyping } from '../../../document/changes';
import { visibleDocRange } from '../../../scroll/visible-range';
import { type ReviewMeta, withReviewMeta } from '../review-model';

/** Answers whether the editor took the change. */
export function landChange(view: EditorView, transaction: Transaction, meta: ReviewMeta): boolean {
  const change = withReviewMeta(transaction, meta).setMeta(REVEAL_FOLDED_CHANGE_META, true);
  if (!applyBesideTyping(view, () => change)) return false;
  showChange(view, changedRangesOfTransaction(change, change.doc));
  return true;
}

/** Brings the review up to date with a change that landed without it. */
export function noteLanding(view: EditorView, before: Transaction['doc'], meta: ReviewMeta): void {
  const range = findChangedRange(before, view.state.doc);
  dispatchReview(view, meta, (tr) => tr.setMeta(REVEAL_FOLDED_CHANGE_META, range ?? true));
  view.dispatch(closeHistory(view.state.tr));
  if (range) showChange(view, [range]);
}

/** A change of the review alone: no step for undo. */
export function dispatchReview(
  view: EditorView,
  meta: ReviewMeta,
  also: (tr: Transaction) => Transaction = (tr) => tr,
): void {
  view.dispatch(also(withReviewMeta(view.state.tr, meta).setMeta('addToHistory', false)));
}

/** Scrolls to the first of these places, unless one is in sight. The caret stays where the person writes. */
function showChange(view: EditorView, ranges: readonly TextRange[]): void {
  const [first] = ranges;
  const sight = visibleDocRange(view);
  if (!first || (sight && ranges.some(({ from, to }) => from <= sight.to && sight.from <= to))) return;
  const { node, offset } = view.domAtPos(Math.min(first.from, view.state.doc.content.size), 1);
  const shown = node.childNodes[offset] ?? node;
  const element = shown instanceof Element ? shown : shown.parentElement;
  if (element) scrollIntoViewFolded(element, { block: 'center' });
}
