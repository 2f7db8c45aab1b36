/** Tells edits that leave a review as it is, but for the places of its changes: most keys, in a note with many of them. */
import type { Transaction } from '@milkdown/kit/prose/state';
import { changedRangesOfTransaction, stepsStayInTextblocks } from '../../../document/changed-ranges';
import { type ReviewHunk, reviewMetaOf } from '../review-model';

/** `hunks` are those after the edit. */
export function isEditBesideHunks(transaction: Transaction, hunks: readonly ReviewHunk[]): boolean {
  if (!transaction.docChanged || reviewMetaOf(transaction) || !stepsStayInTextblocks(transaction)) return false;
  const ranges = changedRangesOfTransaction(transaction, transaction.doc);
  return !hunks.some((hunk) => ranges.some(({ from, to }) => hunk.from <= to && from <= hunk.to));
}
