/**
 * Where a note begins with something else than text, the framework selects that when it opens, or the whole note if it has no
 * text at all. The first letter typed would take its place, though nobody has chosen anything.
 */
import { GapCursor } from '@milkdown/kit/prose/gapcursor';
import { Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';

export function withCaretInText(transaction: Transaction): Transaction {
  const { doc, selection } = transaction;
  if (selection instanceof TextSelection) return transaction;
  const text = Selection.findFrom(doc.resolve(0), 1, true);
  return transaction.setSelection(text ?? new GapCursor(doc.resolve(doc.content.size)));
}
