/**
 * What a proposal for the note on screen is while the person decides on it: its changes, each with the passage that it
 * concerns, and how they belong together. Nothing of it is in the note before it is accepted.
 */
import type { Slice } from '@milkdown/kit/prose/model';
import { type EditorState, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { hasVisibleChange } from '@/text/spellcheck/editorial-hunks';
import type { ReviewLabels } from './view/review-labels';

/** An empty range is a place where something comes in. */
export interface ReviewInnerChange extends TextRange {
  /** Markdown, or plain text; "" deletes the passage. */
  readonly newText: string;
  /** Neither shown nor counted. */
  readonly silent?: boolean;
}

export interface ReviewHunk extends ReviewInnerChange {
  /** Unique within the review. */
  readonly id: string;
  /** Stays the same when the proposal is computed anew. A merged change has those of its sources, joined by "|". */
  readonly stableId: string | null;
  readonly sourceIds?: readonly string[];
  /** Words inside the passage; with them the passage isn't replaced as a whole. */
  readonly innerChanges?: readonly ReviewInnerChange[];
  /** The person changed the passage since the proposal was made. */
  readonly conflict?: boolean;
  /** Changes that came to overlap and could not be merged: none of them can be accepted. */
  readonly applyBlocked?: boolean;
  /** The exact content for the passage, in place of `newText`. */
  readonly replacement?: Slice;
  readonly reviewGroup?: ReviewGroup;
  /** Comes before the first or after the last block of the note. */
  readonly documentInsertion?: 'start' | 'end';
}

export interface ReviewPlanGroup {
  readonly id: string;
  readonly kind: 'editorial' | 'automatic' | 'sensitive';
  readonly title: string;
  /** "rewrite", "move", "consolidate", "split" and "delete" change the structure, all others the text. */
  readonly changeType: string;
  readonly hunkIds: readonly string[];
}

export interface ReviewGroup extends ReviewPlanGroup {
  /** Its changes have no controls of their own while others are to be decided. */
  readonly folded: boolean;
  /** Taken or left together with any one of them. */
  readonly atomicHunkIds: readonly string[];
  readonly preserved: readonly string[];
  readonly removed: readonly string[];
}

export interface ReviewWarning {
  readonly code: string;
  readonly values?: readonly string[];
}

export interface ReviewProposal {
  /** Plain text, before and after. */
  readonly originalText: string;
  readonly proposedText: string;
  readonly originalMarkdown?: string;
  readonly proposedMarkdown?: string;
  /** Absent when the proposal was not organised. */
  readonly reviewPlan?: { readonly groups: readonly ReviewPlanGroup[] };
  readonly organizerError: string | null;
  readonly warnings: readonly ReviewWarning[];
  /** The note changed while the proposal was being made. */
  readonly concurrent: boolean;
  /** How many changes were left out of the review. */
  readonly excludedHunks: number;
}

export type ReviewViewMode = 'inline' | 'document' | 'compare' | 'result';

export interface AssistantDiffState {
  /** In the order of the note. */
  readonly hunks: readonly ReviewHunk[];
  readonly viewMode: ReviewViewMode;
  /** Null when the changes came without a proposal for the whole note. */
  readonly review: ReviewProposal | null;
  readonly labels: ReviewLabels;
  /** The note changed since the review was set, or a decision was made. */
  readonly reviewDirty: boolean;
  /** The person edited the note since the review was set. */
  readonly sourceEdited: boolean;
  readonly decided: boolean;
  /** Where the last accepted change stands now. */
  readonly applied: TextRange | null;
}

export type ReviewMeta =
  | ({ readonly kind: 'set'; readonly viewMode?: ReviewViewMode } & Pick<
      AssistantDiffState,
      'hunks' | 'review' | 'labels'
    > &
      Partial<Pick<AssistantDiffState, 'reviewDirty' | 'sourceEdited' | 'decided'>>)
  | { readonly kind: 'resolve'; readonly id: string }
  | { readonly kind: 'resolve-many'; readonly ids: readonly string[] }
  | { readonly kind: 'clear' }
  | { readonly kind: 'set-view-mode'; readonly mode: ReviewViewMode }
  /** A fold opened so that a change can be seen: no edit. */
  | { readonly kind: 'reveal-fold' };

export const REVIEW_KEY = new PluginKey<AssistantDiffState>('qv-assistant-diff');

/** The state of the review; undefined in an editor without reviews, such as the phone's. */
export function reviewStateOf(state: EditorState): AssistantDiffState | undefined {
  return REVIEW_KEY.getState(state);
}

export function reviewMetaOf(transaction: Transaction): ReviewMeta | undefined {
  return transaction.getMeta(REVIEW_KEY) as ReviewMeta | undefined;
}

export function withReviewMeta(transaction: Transaction, meta: ReviewMeta): Transaction {
  return transaction.setMeta(REVIEW_KEY, meta);
}

/** How many decisions the person still has to make. */
export function pendingReviewCount(state: EditorState): number {
  return countDecisions(reviewStateOf(state)?.hunks ?? []);
}

/** A group is one decision, and so are all automatic changes together when nothing else is left. */
export function countDecisions(hunks: readonly ReviewHunk[]): number {
  const own = hunks.filter(needsDecision);
  if (own.length > 0) return new Set(own.map(decisionKey)).size;
  return hunks.some(hasVisibleChange) ? 1 : 0;
}

/** Whether a change is shown, and isn't one of those that are taken along with others. */
export function needsDecision(hunk: ReviewHunk): boolean {
  return hasVisibleChange(hunk) && hunk.reviewGroup?.kind !== 'automatic';
}

export function decisionKey({ id, reviewGroup }: ReviewHunk): string {
  return reviewGroup?.id ?? id;
}
