/**
 * Takes a change back that landed and shouldn't have. The blocks are the very ones that were there, and the undo history is
 * as it was: no key brings the change back.
 */
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { EXTERNAL_SYNC_META } from '@/domain/transaction-meta';

/** Under this name the framework's history keeps its state, and takes one to go on with. */
const HISTORY = 'history$';

export function backTo(before: EditorState, { tr }: EditorState): Transaction {
  const historyState: unknown = Reflect.get(before, HISTORY);
  tr.replaceWith(0, tr.doc.content.size, before.doc.content);
  tr.setSelection(before.selection.getBookmark().resolve(tr.doc));
  if (historyState) tr.setMeta(HISTORY, { redo: false, historyState });
  return tr.setMeta(EXTERNAL_SYNC_META, true).setMeta('addToHistory', false);
}
