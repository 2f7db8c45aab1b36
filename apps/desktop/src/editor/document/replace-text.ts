/** Puts another text in the note's place, in one step for undo. Answers false for one that makes the same document. */
import { type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { PROCESSING_ANCHOR_REFRESH_META, WHOLE_NOTE_META } from '@/domain/transaction-meta';
import { applyAsOwnStep } from './changes';
import type { HeadText, NoteHead } from './note-head';
import { replaceDocument } from './replace-document';
import { withCaretInText } from './text-caret';

export function replaceBody(view: EditorView, next: Node): boolean {
  return applyAsOwnStep(view, (state) => withBody(state, next));
}

/** The new text's head goes along, and the old one comes back when that is undone. */
export function replaceText(view: EditorView, head: Pick<NoteHead, 'keep'>, text: HeadText, next: Node): boolean {
  const transaction = withBody(view.state, next);
  if (transaction) return applyAsOwnStep(view, () => transaction.setMeta(WHOLE_NOTE_META, text));
  head.keep(text);
  text.plainFile?.takeOver(view.state.doc, next);
  return false;
}

/**
 * All blocks are replaced, also those that look the same: each knows the text that it came from, and so undo brings the
 * old text back as it was written.
 */
function withBody(state: EditorState, next: Node): Transaction | null {
  const changed = replaceDocument(state.tr, next);
  if (!changed.docChanged) return null;
  const transaction = state.tr.replaceWith(0, state.doc.content.size, next.content);
  const { doc } = transaction;
  const place = (position: number) => doc.resolve(Math.min(position, doc.content.size));
  const { anchor, head } = changed.selection;
  transaction.setSelection(TextSelection.between(place(anchor), place(head)));
  return withCaretInText(transaction.setMeta(PROCESSING_ANCHOR_REFRESH_META, true));
}
