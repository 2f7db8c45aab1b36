/**
 * Keeps folds true to what they hid when blocks come, go or move: what was visible stays so, and nothing that a person
 * must see ends up in a fold.
 */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import { PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Mapping } from '@milkdown/kit/prose/transform';
import type { TextRange } from '@/domain/text-ranges';
import { REVEAL_FOLDED_CHANGE_META } from '@/domain/transaction-meta';
import {
  foldedRanges,
  foldHolds,
  foldHoldsLiveCapture,
  holdsFoldable,
  isLiveCaptureBlock,
  unfoldHeadingAt,
  unfoldOverlapping,
} from '@/text/heading-fold/ranges';
import { updateFoldSizes } from '@/text/heading-fold/sizes';
import { changedRangesOfTransaction, stepsStayInTextblocks } from '../../document/changed-ranges';
import { isPersonsEdit } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';

export const foldUpkeepPlugin = () =>
  upkeepPlugin(new PluginKey('qv-heading-fold-upkeep'), ({ transactions, state: { tr } }) => {
    if (!transactions.every((transaction) => stepsStayInTextblocks(transaction))) {
      if (transactions.every(isPersonsEdit)) followBlocks(tr, transactions);
      else if (transactions.some(isHistoryTransaction)) showLiveCapture(tr);
    }
    unfoldOverlapping(tr, rangesToReveal(transactions));
    return tr;
  });

function followBlocks(tr: Transaction, transactions: readonly Transaction[]): void {
  const before = transactions[0]?.before;
  if (!before) return;
  const mapping = new Mapping(transactions.flatMap((transaction) => transaction.mapping.maps));
  const folds = foldedRanges(before);
  const sizes = updateFoldSizes(tr, folds, mapping);
  for (const { pos } of folds) {
    const heading = mapping.mapResult(pos);
    if (!heading.deletedAfter && !sizes.has(heading.pos)) unfoldHeadingAt(tr, heading.pos);
  }

  const [old, now] = [liveCaptureBlocks(before), liveCaptureBlocks(tr.doc)];
  const begun = [...now].filter(([key]) => !old.has(key)).map(([, range]) => range);
  const ended = [...old].filter(([key, range]) => !now.has(key) && folds.some((fold) => foldHolds(fold, range)));
  const results = ended.map(([, { from, to }]) => ({ from: mapping.map(from, -1), to: mapping.map(to) }));
  unfoldOverlapping(tr, [...begun, ...results]);
}

/** Running recordings, by what makes each the same one in another place. */
function liveCaptureBlocks(doc: Node): Map<string, TextRange> {
  const blocks = new Map<string, TextRange>();
  doc.descendants((node, from) => {
    if (!isLiveCaptureBlock(node)) return holdsFoldable(node);
    const { type, attrs, nodeSize } = node;
    blocks.set(`${type.name} ${attrs['processId'] ?? attrs['recordingId']}`, { from, to: from + nodeSize });
    return false;
  });
  return blocks;
}

/** Opens folds that hide a running recording, after undo or redo; all others stay as these left them. */
function showLiveCapture(tr: Transaction): void {
  for (const fold of foldedRanges(tr.doc)) if (foldHoldsLiveCapture(tr.doc, fold)) unfoldHeadingAt(tr, fold.pos);
}

function rangesToReveal(transactions: readonly Transaction[]): TextRange[] {
  return transactions.flatMap((transaction, index) => {
    const marked = transaction.getMeta(REVEAL_FOLDED_CHANGE_META) as TextRange | true | undefined;
    if (!marked) return [];
    // Changes in several places leave the folds between them closed.
    const ranges = marked === true ? changedRangesOfTransaction(transaction, transaction.doc) : [marked];
    const later = new Mapping(transactions.slice(index + 1).flatMap(({ mapping }) => mapping.maps));
    return ranges.map(({ from, to }) => ({ from: later.map(from, -1), to: later.map(to) }));
  });
}
