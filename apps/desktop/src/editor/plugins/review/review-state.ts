/** How a review goes on with each transaction: edits move its changes, and decisions take them out. */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { REVEAL_FOLDED_CHANGE_META } from '@/domain/transaction-meta';
import { hasVisibleChange } from '@/text/spellcheck/editorial-hunks';
import { findChangedRange, mapRangeInward } from '../../document/changed-ranges';
import { originOf } from '../../document/edit-origin';
import { isWordTyped } from '../../document/word-typed';
import { changesOnlyLooks, changesOnlyPictures, isFoldReveal } from './change-kinds';
import { hunkDisplay } from './hunk-display';
import { mapReviewHunks } from './map-hunks';
import type { ParseMarkdown } from './landing/proposal-markdown';
import { DEFAULT_REVIEW_LABELS } from './view/review-labels';
import { type AssistantDiffState, type ReviewMeta, reviewMetaOf, type ReviewViewMode } from './review-model';

/**
 * What marks the absence of a review is the empty `hunks`. A review that ended is not this very
 * object: `settled` keeps its view mode, labels and `applied`.
 */
export const NO_REVIEW: AssistantDiffState = {
  hunks: [],
  viewMode: 'inline',
  review: null,
  labels: DEFAULT_REVIEW_LABELS,
  reviewDirty: false,
  sourceEdited: false,
  decided: false,
  applied: null,
};

/** Answers the same object where nothing changed: what is drawn for it stays. */
export function reviewAfter(
  transaction: Transaction,
  state: AssistantDiffState,
  parse: ParseMarkdown | undefined,
): AssistantDiffState {
  const meta = reviewMetaOf(transaction);
  // With no changes and no accepted range there is nothing that a typed word could move, so the
  // state stays the same object.
  const isBeside = state.hunks.length === 0 && state.applied === null && isWordTyped(transaction);
  if (!meta && (isBeside || !transaction.docChanged)) return state;
  // Edits come before decisions: the old changes are moved through the transaction first, then the
  // meta takes effect on them. The changes of a `set` are not moved, so their positions must
  // already fit the document after the transaction.
  const followed: AssistantDiffState = {
    ...state,
    hunks: mapReviewHunks(state.hunks, transaction, parse),
    applied: appliedAfter(transaction, state.applied),
    reviewDirty: state.reviewDirty || changesReviewedText(transaction),
    sourceEdited: state.sourceEdited || isEditBeside(transaction),
  };
  // Runs last, because a mapping as well as a decision can leave the list empty.
  const next = settled(meta ? withEffect(followed, meta, transaction.doc) : followed);
  return isSameState(state, next) ? state : next;
}

/**
 * Opening a fold changes the document but not the reviewed text. An edit of pictures alone counts
 * only when it carries a review meta.
 */
function changesReviewedText(transaction: Transaction): boolean {
  if (!transaction.docChanged || isFoldReveal(transaction)) return false;
  return reviewMetaOf(transaction) !== undefined || !changesOnlyPictures(transaction);
}

/** Whether the person edited the note, and not the review or a plugin. */
function isEditBeside(transaction: Transaction): boolean {
  const isOwn = originOf(transaction) === transaction && transaction.getMeta('addToHistory') !== false;
  return transaction.docChanged && isOwn && !reviewMetaOf(transaction) && !changesOnlyLooks(transaction);
}

/**
 * The order of the cases matters: a new review forgets the range, a revealed range is taken as it
 * stands, and a bare `true` has the range found by comparing the two documents. Otherwise the old
 * range moves along with the edit.
 */
function appliedAfter(transaction: Transaction, applied: TextRange | null): TextRange | null {
  const { before, doc, docChanged, mapping } = transaction;
  if (reviewMetaOf(transaction)?.kind === 'set') return null;
  const revealed = transaction.getMeta(REVEAL_FOLDED_CHANGE_META) as TextRange | true | undefined;
  if (revealed && revealed !== true) return revealed;
  if (revealed && docChanged) return findChangedRange(before, doc);
  if (!applied || !docChanged) return applied;
  const { isDeleted, ...now } = mapRangeInward(applied, mapping);
  // An empty range is not dropped for being empty; the mapping must also report it as deleted.
  return isDeleted && now.from === now.to ? null : now;
}

function withEffect(state: AssistantDiffState, meta: ReviewMeta, document: Node): AssistantDiffState {
  switch (meta.kind) {
    case 'set': {
      const { hunks, review, labels, reviewDirty = false, sourceEdited = false, decided = false } = meta;
      // `state` still holds the changes of the review before, which is how `viewModeFor` sees that
      // one was running.
      const viewMode = meta.viewMode ?? viewModeFor(state, meta, document);
      return { hunks, review, labels, viewMode, reviewDirty, sourceEdited, decided, applied: null };
    }
    case 'resolve':
      return withoutHunks(state, [meta.id]);
    case 'resolve-many':
      return withoutHunks(state, meta.ids);
    case 'clear':
      return { ...state, hunks: [] };
    case 'set-view-mode':
      return { ...state, viewMode: meta.mode };
    case 'reveal-fold':
      return state;
  }
}

function withoutHunks(state: AssistantDiffState, ids: readonly string[]): AssistantDiffState {
  const left = state.hunks.filter(({ id }) => !ids.includes(id));
  // Silent changes can't be decided, so they go with the last visible one. Of two visible changes
  // and a silent one, resolving both visible ones leaves an empty list.
  return { ...state, hunks: left.some(hasVisibleChange) ? left : [], reviewDirty: true, decided: true };
}

/** A review that follows on another one is shown in the same way. */
function viewModeFor(
  state: AssistantDiffState,
  { hunks, review }: Pick<AssistantDiffState, 'hunks' | 'review'>,
  document: Node,
): ReviewViewMode {
  // `inline` is not inherited: after it the mode is chosen afresh.
  if (state.hunks.length > 0 && state.viewMode !== 'inline') return state.viewMode;
  const plan = review?.reviewPlan?.groups;
  // A proposal without a plan counts as rewritten; changes without a proposal never do.
  const isRewritten = review !== null && (!plan || plan.some(({ changeType }) => changeType === 'rewrite'));
  return isRewritten && hunks.some((hunk) => hunkDisplay(document, hunk) === 'structural') ? 'compare' : 'inline';
}

/** A review without changes is over. */
function settled(state: AssistantDiffState): AssistantDiffState {
  if (state.hunks.length > 0) return state;
  return { ...state, review: null, reviewDirty: false, sourceEdited: false, decided: false };
}

function isSameState(before: AssistantDiffState, now: AssistantDiffState): boolean {
  const { hunks, ...rest } = now;
  const isSame = (Object.keys(rest) as (keyof typeof rest)[]).every((name) => before[name] === rest[name]);
  // Mapping may build a new array, so the changes are compared one by one, by identity.
  return isSame && before.hunks.length === hunks.length && hunks.every((hunk, index) => hunk === before.hunks[index]);
}
