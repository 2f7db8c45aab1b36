/** Tells the panel around the note what was decided. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { textOfPassage } from './passage';
import { hunkDecided, type ReviewHunkDecision, reviewEnded, type ReviewOutcome } from './review-events';
import { type AssistantDiffState, countDecisions, pendingReviewCount, type ReviewHunk } from './review-model';

type Decision = Pick<ReviewHunkDecision, 'decision' | 'alreadyApplied'>;

/** The changes are those of `state`; the passages' texts are read from `document`, where they stood before. */
export function decide(
  view: EditorView,
  { review }: AssistantDiffState,
  hunks: readonly ReviewHunk[],
  decision: Decision,
  document = view.state.doc,
): void {
  for (const { id, from, to, newText, stableId, sourceIds } of hunks) {
    const oldText = textOfPassage(document, { from, to }) ?? '';
    const passage = { from, to, newText, oldText, stableId, ...(sourceIds && { sourceIds }) };
    hunkDecided.send({ view, editorial: review !== null, hunkId: id, ...passage, ...decision });
  }
}

/** Tells that the review is over, if the step after `before` ended it. */
export function endReview(
  view: EditorView,
  before: AssistantDiffState,
  outcome: ReviewOutcome['outcome'],
  how: Pick<ReviewOutcome, 'origin' | 'explicit'> = { origin: 'hunk', explicit: true },
): void {
  if (countDecisions(before.hunks) === 0 || pendingReviewCount(view.state) > 0) return;
  reviewEnded.send({ view, editorial: before.review !== null, outcome, ...how });
}
