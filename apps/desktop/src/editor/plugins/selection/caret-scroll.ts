/**
 * Keeps the note from jumping when it changes: what somebody else changes moves nothing that the person looks at, and
 * `PRESERVE_SCROLL_META` keeps the offset as it is. Typing scrolls no further than the caret needs to be seen, and a format
 * doesn't lead to the end of what is selected.
 */
import { Plugin, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { EXTERNAL_SYNC_META, PRESERVE_SCROLL_META } from '@/domain/transaction-meta';
import {
  CARET_MARGIN,
  CARET_THRESHOLD,
  captureScrollPosition,
  holdCaretHeight,
} from '../../scroll/editor-caret-scroll';

export const caretScrollPlugin = $prose(() => {
  let staysSelected = false;

  /** Answers how to stop it. */
  const keepScrollOnDispatch = (view: EditorView): (() => void) => {
    const { dispatch } = view;
    view.dispatch = (transaction) => {
      const keep = keeperFor(view, transaction);
      staysSelected = changesSelectedOnly(view, transaction);
      dispatch(transaction);
      staysSelected = false;
      if (!view.isDestroyed) keep?.();
    };
    return () => void (view.dispatch = dispatch);
  };

  return new Plugin({
    props: {
      scrollMargin: CARET_MARGIN,
      scrollThreshold: CARET_THRESHOLD,
      handleScrollToSelection: () => staysSelected,
    },
    view: (view) => ({ destroy: keepScrollOnDispatch(view) }),
  });
});

/** The person has what is selected before their eyes, or scrolled away from it on purpose. */
function changesSelectedOnly({ state }: EditorView, transaction: Transaction): boolean {
  const { selection, doc, docChanged, mapping } = transaction;
  return docChanged && !selection.empty && state.selection.map(doc, mapping).eq(selection);
}

/** Keeps the scroll position through a transaction: gives what to do once it is applied, or null. */
function keeperFor(view: EditorView, transaction: Transaction): (() => void) | null {
  const isExternal = transaction.getMeta(EXTERNAL_SYNC_META) === true;
  const keepsOffset = transaction.getMeta(PRESERVE_SCROLL_META) === true;
  const before = isExternal || keepsOffset ? captureScrollPosition(view) : null;
  if (!before) return null;
  const { scroller, scrollTop } = before;
  return keepsOffset ? () => void (scroller.scrollTop = scrollTop) : holdCaretHeight(view, scroller);
}
