/** Puts the whole proposed text into the note at once, and takes it back when the outcome isn't what was proposed. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorState } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { isNode } from '@/text/note-schema/note-types';
import { collectTextSegments } from '@/text/note-text/text-segments';
import { turnInto } from '../../../document/turn-into';
import { type ApplyStep, failed } from './apply-result';
import { awaitDurableLanding } from './durable-landing';
import { dispatchReview, landChange, noteLanding } from './land-change';
import { proposedDocument } from './proposal-markdown';
import { type AssistantDiffState, reviewStateOf, withReviewMeta } from '../review-model';
import { backTo } from './take-back';
import { lostImages, readsTheSame } from './verify-hunks';

/**
 * Null where only single changes can be taken. `isForced`: also after the note was edited, for the caller knows that the
 * proposal holds these edits.
 */
export function applyWholeProposal(view: EditorView, state: AssistantDiffState, isForced = false): ApplyStep | null {
  const { review, hunks, reviewDirty } = state;
  const before = view.state;
  const proposed = proposedDocument(before, review);
  const isChanged = review?.concurrent || reviewDirty || hunks.some(({ conflict }) => conflict);
  const isPartial = !review || review.excludedHunks > 0 || holdsOfficeAnchors(before.doc);
  if (!proposed || isPartial || (isChanged && !isForced)) return null;

  const transaction = turnInto(before.tr, proposed);
  if (!transaction.docChanged) {
    dispatchReview(view, { kind: 'clear' });
    return { status: 'already_applied' };
  }
  const verify = () => verifyWhole(view, before, state, proposed);
  if (landChange(view, transaction, { kind: 'clear' })) return verify();
  return awaitDurableLanding(view, transaction, before, verify) ?? refused(view, before);
}

function refused(view: EditorView, before: EditorState): ApplyStep {
  const isOpen = view.state.doc !== before.doc || (reviewStateOf(view.state)?.hunks.length ?? 0) > 0;
  return isOpen ? failed('readonly', 'whole-document transaction was filtered') : { status: 'already_applied' };
}

/** Checks that the note is what was proposed, and takes the change back if another plugin altered it. */
function verifyWhole(view: EditorView, before: EditorState, state: AssistantDiffState, proposed: Node): ApplyStep {
  const { doc } = view.state;
  const images = lostImages(before.doc, doc, proposed, true);
  const isRead = readsTheSame(textOf(doc), textOf(proposed));
  if (images === null && isRead) {
    if (reviewStateOf(view.state)?.hunks.length) noteLanding(view, before.doc, { kind: 'clear' });
    return { status: 'applied' };
  }
  view.dispatch(withReviewMeta(backTo(before, view.state), { kind: 'set', ...state }));
  return images === null
    ? failed('verification_mismatch', 'whole-document text differs from the proposal')
    : failed('image_count', images);
}

function textOf(document: Node): string {
  return collectTextSegments(document).text;
}

function holdsOfficeAnchors(document: Node): boolean {
  let holds = false;
  document.descendants((node) => {
    holds ||= isNode(node, 'office_anchor') || isNode(node, 'office_empty_paragraph');
    return !holds;
  });
  return holds;
}
