/** Writes some changes of a review into the note in one step. Unless all of them read as proposed, nothing changes. */
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { type ApplyStep, failed } from './apply-result';
import { awaitDurableLanding } from './durable-landing';
import { dispatchReview, landChange, noteLanding } from './land-change';
import { parserOf, proposedDocument, readNoteText } from './proposal-markdown';
import { type AssistantDiffState, type ReviewHunk, type ReviewMeta, reviewStateOf } from '../review-model';
import { sameNote } from './same-content';
import {
  compareTexts,
  holdsProposedFormats,
  looksAsProposed,
  lostImages,
  readsAsWritten,
  readsTheSame,
  writtenRange,
} from './verify-hunks';
import { writeHunks, type WrittenHunk } from './write-hunks';

/**
 * Everything is written into a transaction that the view doesn't know yet, then checked, and only
 * then landed. A failure before that point leaves the note and its review untouched.
 */
export function applyReviewHunks(view: EditorView, state: AssistantDiffState, hunks: readonly ReviewHunk[]): ApplyStep {
  const before = view.state;
  const { tr } = before;
  if (hunks.some(isFormatOnly)) {
    return failed('verification_mismatch', 'a formatting-only change needs the whole-document apply');
  }
  let written: readonly WrittenHunk[];
  try {
    // A position that no longer fits makes this throw. The half-written transaction is simply
    // dropped, so no part of the changes gets in.
    written = writeHunks(tr, hunks, parserOf(before));
  } catch (error) {
    return failed('anchor_missing', (error instanceof Error && error.message) || 'hunk position is invalid');
  }

  const ids = hunks.map(({ id }) => id);
  const resolved: ReviewMeta = { kind: 'resolve-many', ids };
  // The note already reads this way, so the changes are only marked as resolved, and there is no
  // edit to verify or land.
  if (!tr.docChanged || tr.doc.eq(before.doc)) {
    dispatchReview(view, resolved);
    return { status: 'already_applied' };
  }
  const fault = faultIn(tr, written, view, state);
  if (fault) return fault;
  if (landChange(view, tr, resolved)) return { status: 'applied' };

  const finish = (): ApplyStep => {
    // Reads the view's state at the time of the call, as the note may have moved on since `tr` was
    // made. Only if it holds what `tr` produced is the landing noted.
    if (!sameNote(view.state.doc, tr.doc)) {
      return failed('source_changed', 'the note changed while the change was being saved');
    }
    noteLanding(view, before.doc, resolved);
    return { status: 'applied' };
  };
  return awaitDurableLanding(view, tr, before, finish) ?? refused(view, before.doc, ids);
}

/** A change without a passage and without a text stands for formats that differ somewhere. */
export function isFormatOnly({ from, to, newText, replacement, innerChanges = [], conflict }: ReviewHunk): boolean {
  // The person may have deleted the passage that was to be deleted.
  return from === to && newText === '' && !replacement && innerChanges.length === 0 && !conflict;
}

function refused(view: EditorView, before: Transaction['doc'], ids: readonly string[]): ApplyStep {
  // The transaction didn't land, but the work may be done all the same: with the document
  // untouched and none of these ids left in the review, nothing is open.
  const isLeft = reviewStateOf(view.state)?.hunks.some(({ id }) => ids.includes(id)) ?? false;
  const isOpen = view.state.doc !== before || isLeft;
  return isOpen ? failed('readonly', 'hunk transaction was filtered') : { status: 'already_applied' };
}

/** Checks the transaction against the proposal; null when all is right. */
function faultIn(
  tr: Transaction,
  written: readonly WrittenHunk[],
  view: EditorView,
  { review, hunks, reviewDirty, sourceEdited }: AssistantDiffState,
): ApplyStep | null {
  const parse = parserOf(view.state);
  const proposed = proposedDocument(view.state, review);
  // Comes before all other checks, since the last ones can end early with null and would let a
  // lost picture pass.
  const images = lostImages(tr.before, tr.doc, proposed, false);
  if (images !== null) return failed('image_count', images);

  // After another decision, or an edit, the note isn't the proposal any more.
  const isWhole = written.length === hunks.length && !reviewDirty;
  // Only then can the result be held against the whole proposal. With two of three changes
  // written, the third one's formats would be missing rightly.
  if (parse && proposed && isWhole && review?.originalMarkdown !== undefined) {
    // The original is needed to tell the formats that the proposal adds from those that the note
    // had before.
    const original = readNoteText(parse, review.originalMarkdown, review.originalText);
    if (original && !holdsProposedFormats(original, tr.doc, proposed)) {
      return failed('verification_mismatch', 'formatting added by the proposal is missing');
    }
  }

  const placed = written.map((one) => ({ one, range: writtenRange(tr, one) }));
  if (proposed && !review?.concurrent) {
    const texts = compareTexts(tr.doc, proposed);
    const isDifferent = placed.some(({ one: { hunk }, range }) => {
      // A deletion leaves an empty range with nothing to compare. Only a clear `false` counts as
      // different; any other answer leaves it to the checks below.
      const isCompared = !hunk.replacement && !hunk.conflict && range.from < range.to;
      return isCompared && looksAsProposed(texts, range) === false;
    });
    if (isDifferent) return failed('verification_mismatch', 'an applied change lost the formatting of the proposal');
    // When the whole text equals the proposal, the single changes needn't be read one by one.
    if (isWhole && readsTheSame(texts.text.text, texts.proposedText.text)) return null;
  }

  // The last resort, and the only comparison of text when there is no proposed document or the
  // review is concurrent: each change is read back by itself.
  if (written.every(readsAsWritten)) return null;
  return sourceEdited
    ? failed('source_changed', 'the note changed after the proposal was staged')
    : failed('verification_mismatch', 'an applied hunk does not read as its proposal');
}
