/**
 * Takes the person's decisions on a review. What is accepted is written into the note and compared with the proposal; where
 * that fails, note and review stay as they were, and the result says why.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { hasVisibleChange } from '@/text/spellcheck/editorial-hunks';
import { collectTextSegments } from '@/text/note-text/text-segments';
import { endComposition } from '../../../document/changes';
import { applyReviewHunks, isFormatOnly } from './apply-hunks';
import { type ApplyStep, failed, type ReviewApplyResult, type ReviewFailureCode, withReceipt } from './apply-result';
import { decide, endReview } from '../decisions';
import { leadingHunks } from '../hunk-groups';
import { dispatchReview } from './land-change';
import { applyFailed, reviewCleared } from '../review-events';
import { heldApply, holdReview, nextReviewGeneration, reviewConflict } from '../review-hold';
import {
  type AssistantDiffState,
  needsDecision,
  pendingReviewCount,
  type ReviewHunk,
  reviewStateOf,
} from '../review-model';
import { NO_REVIEW } from '../review-state';
import { leavesFormats, typedConflicts } from '../typed-conflicts';
import { applyWholeProposal } from './whole-proposal';

/** The note and its review as they were when the person decided. */
interface Attempt {
  readonly view: EditorView;
  readonly state: AssistantDiffState;
  readonly document: Node;
}

/** Never throws. A change that has to wait answers "deferred", and tells later in `settled` what came of it. */
export function acceptReviewHunk(view: EditorView, id: string): ReviewApplyResult {
  // The word would be written once more into a passage that was drawn anew.
  if (view.composing) endComposition(view);
  const attempt = attemptOn(view);
  const held = heldApply(view);
  if (held) return deferredResult(attempt, held);
  const hunk = attempt.state.hunks.find((one) => one.id === id);
  const refusal = refusalOf(view, hunk);
  if (refusal || !hunk) return finish(attempt, [], refusal ?? MISSING);
  if (typedConflicts(view.state, attempt.state).includes(hunk)) return acceptTyped(attempt, hunk);

  const accepted = withCompanions(attempt.state, decidedWith(attempt.state, hunk));
  const isAll = accepted.length === attempt.state.hunks.length;
  const whole = isAll ? applyWholeProposal(view, attempt.state) : null;
  if (whole) return finish(attempt, accepted, whole);
  const written = accepted.filter((one) => one === hunk || canGoAlong(one));
  return finish(attempt, written, applyReviewHunks(view, attempt.state, written));
}

/** Takes all that is left, at once where that is possible. Choices between two versions stay open. */
export function acceptReview(view: EditorView): ReviewApplyResult {
  if (view.composing) endComposition(view);
  const attempt = attemptOn(view);
  const held = heldApply(view);
  if (held) return deferredResult(attempt, held);
  const { hunks } = attempt.state;
  const refusal = hunks.length === 0 ? MISSING : refusalOf(view, undefined);
  if (refusal) return finish(attempt, [], refusal);
  const whole = applyWholeProposal(view, attempt.state);
  if (whole) return finish(attempt, hunks, whole);
  const written = hunks.filter(canGoAlong);
  const together = applyReviewHunks(view, attempt.state, written);
  if (together.status !== 'failed') return finish(attempt, written, together);
  // One that can't be taken holds up no other.
  const results = [...leadingHunks(written)].map(({ id }) => acceptReviewHunk(view, id));
  return results.findLast(({ applied }) => !applied) ?? results.at(-1) ?? finish(attempt, [], together);
}

/** The note doesn't change. */
export function rejectReviewHunk(view: EditorView, id: string): void {
  const attempt = attemptOn(view);
  const { state } = attempt;
  if (isBusy(attempt)) return;
  const hunk = state.hunks.find((one) => one.id === id);
  if (!hunk) return;
  const rejected = withCompanions(state, decidedWith(state, hunk));
  decide(view, state, rejected, { decision: 'rejected' });
  dispatchReview(view, { kind: 'resolve-many', ids: rejected.map((one) => one.id) });
  endReview(view, state, 'rejected');
}

/** Gives the review up. `explicit`: the person asked for it. */
export function clearReview(view: EditorView, { explicit }: { readonly explicit: boolean }): void {
  const attempt = attemptOn(view);
  if (explicit && isBusy(attempt)) return;
  nextReviewGeneration(view);
  reviewCleared.send(view);
  dispatchReview(view, { kind: 'clear' });
  endReview(view, attempt.state, 'rejected', { origin: 'clear', explicit });
}

function attemptOn(view: EditorView): Attempt {
  return { view, state: reviewStateOf(view.state) ?? NO_REVIEW, document: view.state.doc };
}

function isBusy(attempt: Attempt): boolean {
  const { view } = attempt;
  if (!heldApply(view)) return false;
  const result = resultOf(attempt, { code: 'apply_in_progress', error: 'a change is being saved to the note' });
  applyFailed.send({ view, result });
  return true;
}

// Which changes are decided together

/** Automatic changes alone are one decision. */
function decidedWith({ hunks }: AssistantDiffState, hunk: ReviewHunk): readonly ReviewHunk[] {
  if (!hunks.some(needsDecision)) return hunks;
  const ids = hunk.conflict ? [] : (hunk.reviewGroup?.atomicHunkIds ?? []);
  return hunks.filter((one) => one === hunk || ids.includes(one.id));
}

/** The decided changes. With the last decision go those that nobody is asked about. */
function withCompanions({ hunks }: AssistantDiffState, decided: readonly ReviewHunk[]): readonly ReviewHunk[] {
  if (hunks.some((hunk) => needsDecision(hunk) && !decided.includes(hunk))) return decided;
  return hunks.filter((hunk) => decided.includes(hunk) || !hasVisibleChange(hunk) || hunk.reviewGroup?.folded);
}

/** A conflict is a choice of its own. Formats that nobody was shown only come with the whole proposal, and hold up no other change. */
function canGoAlong(hunk: ReviewHunk): boolean {
  return !hunk.conflict && !hunk.applyBlocked && (hasVisibleChange(hunk) || !isFormatOnly(hunk));
}

// Results

const MISSING = failed('anchor_missing', 'the change is no longer part of the review');

function refusalOf(view: EditorView, hunk: ReviewHunk | undefined): ApplyStep | null {
  if (!view.editable) return failed('readonly', 'the editor is not writable');
  const conflict = reviewConflict(view);
  if (conflict !== null) return failed('review_conflict', conflict);
  return hunk?.applyBlocked ? failed('review_conflict', 'overlapping changes could not be combined') : null;
}

/** The passage already reads as proposed; the whole proposal may still bring formats elsewhere. */
function acceptTyped(attempt: Attempt, hunk: ReviewHunk): ReviewApplyResult {
  const { view, state } = attempt;
  const whole = leavesFormats(view.state, state, [hunk]) ? applyWholeProposal(view, state, true) : null;
  if (whole) return finish(attempt, [], whole);
  decide(view, state, [hunk], { decision: 'accepted', alreadyApplied: true });
  dispatchReview(view, { kind: 'resolve', id: hunk.id });
  endReview(view, state, 'accepted');
  return resultOf(attempt, { code: 'already_applied' }, true);
}

/** Tells what came of writing these changes. */
function finish(attempt: Attempt, written: readonly ReviewHunk[], step: ApplyStep): ReviewApplyResult {
  const { view, state, document } = attempt;
  switch (step.status) {
    case 'deferred': {
      const settled = step.settled.then((later) => finish(attempt, written, later));
      holdReview(view, settled);
      return deferredResult(attempt, settled);
    }
    case 'failed':
      return fail(attempt, step.code, step.detail);
    case 'already_applied':
    case 'applied':
      decide(view, state, written, { decision: 'accepted' }, document);
      endReview(view, state, 'accepted');
      return resultOf(attempt, step.status === 'applied' ? {} : { code: 'already_applied' }, true);
  }
}

function fail(attempt: Attempt, code: ReviewFailureCode, detail: string): ReviewApplyResult {
  const { view, state } = attempt;
  const result = resultOf(attempt, { code, error: detail });
  const { pendingAfter, beforeText, afterText, expectedText } = result;
  const facts = {
    code,
    origin: 'hunk',
    hunks: state.hunks.length,
    pendingAfter,
    beforeLength: beforeText.length,
    afterLength: afterText.length,
    expectedLength: expectedText?.length ?? null,
    detail,
  };
  appendErrorLog('assistant.review.apply', `${code}: review not applied`, JSON.stringify(facts));
  applyFailed.send({ view, result });
  return result;
}

function deferredResult(attempt: Attempt, settled: Promise<ReviewApplyResult>): ReviewApplyResult {
  return resultOf(attempt, { code: 'deferred', error: 'the change lands after the note snapshot is saved', settled });
}

function resultOf(
  { view, state, document }: Attempt,
  outcome: Pick<ReviewApplyResult, 'code' | 'error' | 'settled'>,
  applied = false,
): ReviewApplyResult {
  const beforeText = collectTextSegments(document).text;
  return withReceipt({
    applied,
    pendingAfter: pendingReviewCount(view.state),
    beforeText,
    afterText: applied ? collectTextSegments(view.state.doc).text : beforeText,
    expectedText: state.review?.proposedText ?? null,
    ...outcome,
  });
}
