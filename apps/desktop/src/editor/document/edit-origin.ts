/** Who made a change. A repair that a plugin adds to a change counts as a part of that change. */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import { Transaction } from '@milkdown/kit/prose/state';
import { EXTERNAL_SYNC_META, TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';

/**
 * False for an undo or redo, which must bring back exactly what was, for what comes from outside, and for the blocks of work
 * under way, which are no part of the text.
 */
export function isPersonsEdit(transaction: Transaction): boolean {
  const origin = originOf(transaction);
  const isOwn = !origin.getMeta(EXTERNAL_SYNC_META) && !origin.getMeta(TRANSIENT_ANCHOR_META);
  return isOwn && !isHistoryTransaction(origin);
}

/** Typing, deleting, Enter: nothing that a plugin or a command marked as its own. A composition is typing, too. */
export function isPlainEdit(transaction: Transaction): boolean {
  const origin = originOf(transaction);
  return origin.isGeneric || origin.getMeta('composition') !== undefined;
}

/** The change that a plugin added this one to, or the change itself. */
export function originOf(transaction: Transaction): Transaction {
  const origin: unknown = transaction.getMeta('appendedTransaction');
  return origin instanceof Transaction ? origin : transaction;
}
