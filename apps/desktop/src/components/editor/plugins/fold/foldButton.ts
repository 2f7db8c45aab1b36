/** The button that folds a heading and opens it again. */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { showIcon } from '@/components/ui/Icon';
import { foldHoldsLiveCapture, foldRangeAt, isCollapsedHeading, unfoldHeadingAt } from '@/lib/heading-fold/ranges';
import { syncFoldSize } from '@/lib/heading-fold/sizes';
import { translateNow } from '@/lib/i18n/translate';
import { keepTexts } from '../../control-texts';

/** Where it was drawn; nothing once it's gone. */
type GetPos = () => number | undefined;

export const drawFoldButton = (view: EditorView, getPos: GetPos) => foldButton(view, getPos, false);
export const drawUnfoldButton = (view: EditorView, getPos: GetPos) => foldButton(view, getPos, true);

function foldButton(view: EditorView, getPos: GetPos, isCollapsed: boolean): HTMLElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.contentEditable = 'false';
  button.className = 'qv-h-fold';
  button.classList.toggle('is-collapsed', isCollapsed);
  button.dir = 'ltr';
  button.ariaExpanded = String(!isCollapsed);
  showIcon(button, 'expand_more');
  keepTexts(button, () => {
    button.ariaLabel = translateNow(isCollapsed ? 'editor.toggle.expand' : 'editor.toggle.collapse');
  });

  const toggle = () => {
    const pos = getPos();
    const transaction = pos === undefined ? null : toggleFold(view.state, pos - 1);
    // A note that can only be read folds for its reader alone.
    if (transaction) view.dispatch(view.editable ? transaction : transaction.setMeta('addToHistory', false));
  };
  button.addEventListener('mousedown', (event) => {
    // The caret stays where it is.
    event.preventDefault();
    event.stopPropagation();
    if (event.button === 0) toggle();
  });
  // Pressed with a key.
  button.addEventListener('click', (event) => {
    if (event.detail === 0) toggle();
  });
  return button;
}

/** Null when the heading can't be folded, because a running recording would be hidden. */
export function toggleFold({ doc, tr, selection }: EditorState, pos: number): Transaction | null {
  const heading: Node | null = doc.nodeAt(pos);
  if (heading?.type.name !== 'heading') return null;
  if (isCollapsedHeading(heading)) {
    unfoldHeadingAt(tr, pos);
    return tr;
  }
  syncFoldSize(tr.setNodeAttribute(pos, 'collapsed', true), pos);
  const fold = foldRangeAt(tr.doc, pos);
  if (!fold || foldHoldsLiveCapture(tr.doc, fold)) return null;
  const wouldHide = selection.from < fold.to && selection.to > fold.from;
  return wouldHide ? tr.setSelection(TextSelection.create(tr.doc, fold.from - 1)) : tr;
}
