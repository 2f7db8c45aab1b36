/** Marks that say something about the words under them. They move with their words and go with the first letter that changes. */
import type { Transaction } from '@milkdown/kit/prose/state';
import type { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { changedRangesOfTransaction } from '../document/changed-ranges';
import { wordsStandThere } from '../document/words-in-place';

/** The marks after a change of the note. Looks at those alone that the change touched. */
export function followWords(
  marks: DecorationSet,
  transaction: Transaction,
  wordsOf: (mark: Decoration) => unknown,
): DecorationSet {
  const { doc, mapping } = transaction;
  const moved = marks.map(mapping, doc);
  const touched = changedRangesOfTransaction(transaction, doc).flatMap(({ from, to }) => moved.find(from, to));
  return moved.remove(touched.filter((mark) => !wordsStandThere(doc, mark, wordsOf(mark))));
}
