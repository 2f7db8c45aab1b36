/** Tells panels what is left to decide: in each editor, and in the one whose review changed last. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { reviewEvent } from '../review-events';
import { NO_REVIEW_SUMMARY, type ReviewSummary } from './review-summary';

export const pendingCountChanged = reviewEvent<number>();
/** Of the review that changed last, as long as it has decisions left. */
export const summaryChanged = reviewEvent<ReviewSummary>();
export const viewSummaryChanged = reviewEvent<{ readonly view: EditorView; readonly summary: ReviewSummary }>();

/** By their editors, the one that changed last at the end. */
const summaries = new Map<EditorView, ReviewSummary>();
let published = NO_REVIEW_SUMMARY;

/** The summary of an editor's review. */
export function summaryOf(view: EditorView | null): ReviewSummary {
  return (view && summaries.get(view)) ?? NO_REVIEW_SUMMARY;
}

export function publishSummary(view: EditorView, summary: ReviewSummary): void {
  if (isSame(summaries.get(view) ?? NO_REVIEW_SUMMARY, summary)) return;
  summaries.delete(view);
  summaries.set(view, summary);
  viewSummaryChanged.send({ view, summary });
  publishLatest();
}

/** For an editor that closes. */
export function withdrawSummary(view: EditorView): void {
  if (!summaries.delete(view)) return;
  viewSummaryChanged.send({ view, summary: NO_REVIEW_SUMMARY });
  publishLatest();
}

function publishLatest(): void {
  const latest = [...summaries.values()].findLast(({ pending }) => pending > 0) ?? NO_REVIEW_SUMMARY;
  if (isSame(published, latest)) return;
  published = latest;
  pendingCountChanged.send(latest.pending);
  summaryChanged.send(latest);
}

/** The texts of the groups are long, and the same objects from key to key. */
function isSame(a: ReviewSummary, b: ReviewSummary): boolean {
  const { groups, ...rest } = a;
  const { groups: others, ...otherRest } = b;
  const isSameGroup = (index: number) =>
    groups[index] === others[index] || JSON.stringify(groups[index]) === JSON.stringify(others[index]);
  return (
    groups.length === others.length &&
    groups.every((_, index) => isSameGroup(index)) &&
    JSON.stringify(rest) === JSON.stringify(otherRest)
  );
}
