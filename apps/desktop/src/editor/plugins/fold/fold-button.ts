/** The button that folds a heading and opens it again. */
import { type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { foldHoldsLiveCapture, foldRangeAt, isCollapsedHeading, unfoldHeadingAt } from '@/text/heading-fold/ranges';
import { syncFoldSize } from '@/text/heading-fold/sizes';
import { setAttributes } from '@/text/note-schema/note-types';
import { showIconInText } from '@/ui/Icon';
import { showExpanded } from '../block-button';

export function createFoldButton(toggle: () => void): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.contentEditable = 'false';
  button.className = 'qv-h-fold';
  showIconInText(button, 'expand_more');
  // The caret stays where it is, and no keyboard comes up.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', toggle);
  return button;
}

export function showFoldState(button: HTMLButtonElement, isCollapsed: boolean): void {
  button.classList.toggle('is-collapsed', isCollapsed);
  showExpanded(button, !isCollapsed);
}

/** Null when the heading can't be folded, because a running recording would be hidden. */
export function toggleFold({ doc, tr, selection }: EditorState, pos: number): Transaction | null {
  if (isCollapsedHeading(doc.nodeAt(pos))) {
    unfoldHeadingAt(tr, pos);
    return tr;
  }
  syncFoldSize(setAttributes(tr, pos, 'heading', { collapsed: true }), pos);
  const fold = foldRangeAt(tr.doc, pos);
  if (!fold || foldHoldsLiveCapture(tr.doc, fold)) return null;
  const wouldHide = selection.from < fold.to && selection.to > fold.from;
  return wouldHide ? tr.setSelection(TextSelection.create(tr.doc, fold.from - 1)) : tr;
}
