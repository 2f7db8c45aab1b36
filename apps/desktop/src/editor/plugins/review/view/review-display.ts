/** What the review's plugin shows around its state: the drawing, the keys, and where the focus is while the note is hidden. */
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { EditorProps, EditorView } from '@milkdown/kit/prose/view';
import { keepTexts, rewriteTextsOf } from '../../../document/control-texts';
import { clearReview } from '../landing/apply-review';
import { drawReview, keepDrawing } from './assistant-diff-view';
import { isEditBesideHunks } from '../landing/edit-beside';
import { type AssistantDiffState, pendingReviewCount, reviewStateOf } from '../review-model';
import { refreshAcceptButtons, toNextDecision } from './review-controls';
import { keepShape } from '../summary/review-shape';
import { buildReviewSummary } from '../summary/review-summary';
import { publishSummary, withdrawSummary } from '../summary/published-summary';

export const reviewProps: EditorProps = {
  decorations: drawReview,
  handleKeyDown: (view, { key, shiftKey, target }) => {
    if ((key !== 'Tab' && key !== 'Escape') || pendingReviewCount(view.state) === 0) return false;
    if (key === 'Tab') return !shiftKey && isInPlainLine(view.state) && toNextDecision(view);
    // From a button it leads back to the text, as everywhere in a note.
    if (target instanceof Element && target.closest('button, summary')) view.focus();
    else clearReview(view, { explicit: true });
    return true;
  },
  handleDOMEvents: {
    focus: (view) => {
      leaveHiddenNote(view);
      return false;
    },
  },
};

/** Called with each edit, so that what is shown for many changes isn't worked out anew for a key beside them. */
export function keepShown(transaction: Transaction, before: AssistantDiffState, now: AssistantDiffState): void {
  if (before.hunks.length === 0 || before.hunks.length !== now.hunks.length) return;
  if (!isEditBesideHunks(transaction, now.hunks)) return;
  keepDrawing(transaction, before, now);
  keepShape(before.hunks, now.hunks);
}

interface ShownReview {
  update(before: EditorState): void;
  destroy(): void;
}

/** Keeps in step with the review what is no drawing: its summary, its buttons, and where the focus is. */
export function showReview(view: EditorView): ShownReview {
  let wasEditable = view.editable;
  let hadPreview = false;
  // In place of what the note says of its keys else.
  keepTexts(
    view.dom,
    () => {
      const labels = pendingReviewCount(view.state) > 0 ? reviewStateOf(view.state)?.labels : undefined;
      if (labels) view.dom.ariaDescription = labels.noteKeys;
    },
    'review',
  );
  return {
    update: (before) => {
      if (pendingReviewCount(view.state) > 0 !== pendingReviewCount(before) > 0) rewriteTextsOf(view.dom);
      if (view.editable !== wasEditable) refreshAcceptButtons(view);
      wasEditable = view.editable;
      const [state, last] = [reviewStateOf(view.state), reviewStateOf(before)];
      if (!state || (state === last && (state.hunks.length === 0 || view.state.doc === before.doc))) return;
      publishSummary(view, buildReviewSummary(state, view.state.doc));
      const hasPreview = previewIn(view) !== null;
      if (hasPreview) leaveHiddenNote(view);
      // The element that had the focus is gone.
      else if (hadPreview && document.activeElement === document.body) view.focus();
      hadPreview = hasPreview;
    },
    destroy: () => withdrawSummary(view),
  };
}

/** Whether the caret is in a plain line: in lists, tables and code Tab has another meaning. */
function isInPlainLine({ selection: { $from } }: EditorState): boolean {
  return $from.depth === 1 && !$from.parent.type.spec.code;
}

/** Moves the focus to the preview, because typing would change the note that it hides. */
function leaveHiddenNote(view: EditorView): void {
  if (view.hasFocus()) previewIn(view)?.focus({ preventScroll: true });
}

/** The preview of a review, which always stands first in the editor. */
function previewIn({ dom }: EditorView): HTMLElement | null {
  const first = dom.firstElementChild;
  return first instanceof HTMLElement && first.matches('.qv-diff-document-preview') ? first : null;
}
