/** What a panel beside the note tells about its review: what is left to decide, and what the proposal changes. */
import type { Node } from '@milkdown/kit/prose/model';
import {
  type AssistantDiffState,
  countDecisions,
  type ReviewPlanGroup,
  type ReviewViewMode,
  type ReviewWarning,
} from '../review-model';
import { type SummarizedGroup, summarizedGroups } from './plan-excerpts';
import { type ReviewShape, shapeOf, visibleChanges } from './review-shape';
import { filterReviewWarnings, hunkContexts } from './review-warnings';

export interface ReviewSummary {
  /** How many decisions are left. */
  readonly pending: number;
  readonly viewMode: ReviewViewMode;
  /** How many groups of each kind are left. */
  readonly editorial: number;
  readonly automatic: number;
  readonly sensitive: number;
  /** The proposal was not organised. */
  readonly fallback: boolean;
  readonly organizerError: string | null;
  readonly warnings: readonly ReviewWarning[];
  readonly groups: readonly SummarizedGroup[];
  /** These four tell of a running review alone. */
  readonly shape?: ReviewShape;
  readonly changes?: number;
  readonly conflicts?: number;
  /** Changes that don't wait for a choice between two versions. */
  readonly applicable?: number;
}

export const NO_REVIEW_SUMMARY: ReviewSummary = {
  pending: 0,
  viewMode: 'inline',
  editorial: 0,
  automatic: 0,
  sensitive: 0,
  fallback: false,
  organizerError: null,
  warnings: [],
  groups: [],
};

export function buildReviewSummary(state: AssistantDiffState, document: Node): ReviewSummary {
  const { hunks, review, viewMode } = state;
  const left = new Set(hunks.map(({ id }) => id));
  const groups = review ? summarizedGroups(review).filter(({ hunkIds }) => hunkIds.some((id) => left.has(id))) : [];
  const count = (wanted: ReviewPlanGroup['kind']) => groups.filter(({ kind }) => kind === wanted).length;
  const conflicts = hunks.filter(({ conflict }) => conflict).length;
  return {
    pending: countDecisions(hunks),
    shape: shapeOf(hunks, document),
    changes: visibleChanges(hunks).length,
    conflicts,
    applicable: hunks.length - conflicts,
    viewMode,
    editorial: count('editorial'),
    automatic: count('automatic'),
    sensitive: count('sensitive'),
    fallback: review !== null && !review.reviewPlan,
    organizerError: review?.organizerError ?? null,
    warnings: warningsOf(state, document),
    groups,
  };
}

function warningsOf(
  { hunks, review, sourceEdited, decided }: AssistantDiffState,
  document: Node,
): readonly ReviewWarning[] {
  if (!review) return [];
  const { warnings, originalText, proposedText } = review;
  if (warnings.length === 0 || !(sourceEdited || decided)) return warnings;
  const contexts = hunkContexts(document, hunks);
  return contexts
    ? filterReviewWarnings(warnings, contexts, { original: originalText, proposed: proposedText })
    : warnings;
}
