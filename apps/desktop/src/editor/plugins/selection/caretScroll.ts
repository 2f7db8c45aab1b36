/**
 * Keeps the note from jumping when it changes: what somebody else changes moves nothing that the person looks at, and
 * `PRESERVE_SCROLL_META` keeps the offset as it is. Typing scrolls no further than the caret needs to be seen.
 */
import { Plugin, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { EXTERNAL_SYNC_META, PRESERVE_SCROLL_META } from '@/domain/transaction-meta';
import { CARET_MARGIN, captureScrollPosition, holdCaretHeight } from '../../scroll/editor-caret-scroll';

export const caretScrollPlugin = $prose(
  () =>
    new Plugin({
      props: { scrollMargin: CARET_MARGIN, scrollThreshold: CARET_MARGIN },
      view: (view) => ({ destroy: keepScrollOnDispatch(view) }),
    }),
);

/** Answers how to stop it. */
function keepScrollOnDispatch(view: EditorView): () => void {
  const { dispatch } = view;
  view.dispatch = (transaction) => {
    const keep = keeperFor(view, transaction);
    dispatch(transaction);
    if (!view.isDestroyed) keep?.();
  };
  return () => void (view.dispatch = dispatch);
}

/** What to do once the transaction is applied. */
function keeperFor(view: EditorView, transaction: Transaction): (() => void) | null {
  const isExternal = transaction.getMeta(EXTERNAL_SYNC_META) === true;
  const keepsOffset = transaction.getMeta(PRESERVE_SCROLL_META) === true;
  const before = isExternal || keepsOffset ? captureScrollPosition(view) : null;
  if (!before) return null;
  const { scroller, scrollTop } = before;
  return keepsOffset ? () => void (scroller.scrollTop = scrollTop) : holdCaretHeight(view, scroller);
}
