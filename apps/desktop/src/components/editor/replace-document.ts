/**
 * Turns a document into another one by changing only what differs, so that caret, selection and undo history keep their
 * place in the text around it.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { isTypingArea } from './markdown/empty-lines';
import { needsTrailingParagraph } from './markdown/note-end';

/** Top-level blocks by their index; `to` is not among them. */
interface Blocks {
  readonly from: number;
  readonly to: number;
}

export function replaceDocument(transaction: Transaction, next: Node): Transaction {
  const { doc, selection } = transaction;
  const target = withTypingArea(next, doc);
  const own = selection.$head.index(0);
  const block = doc.maybeChild(own);
  const kept = block ? target.children.findIndex((candidate) => candidate.eq(block)) : -1;
  if (kept < 0) return replaceText(transaction, target);

  // The block with the caret is there in both: what differs may stand on both sides of it.
  replaceBlocks(transaction, { from: own + 1, to: doc.childCount }, target, { from: kept + 1, to: target.childCount });
  replaceBlocks(transaction, { from: 0, to: own }, target, { from: 0, to: kept });
  return transaction;
}

function replaceBlocks(transaction: Transaction, old: Blocks, target: Node, now: Blocks): void {
  const { doc } = transaction;
  let [from, to, start, end] = [old.from, old.to, now.from, now.to];
  while (from < to && start < end && doc.child(from).eq(target.child(start))) {
    from += 1;
    start += 1;
  }
  while (from < to && start < end && doc.child(to - 1).eq(target.child(end - 1))) {
    to -= 1;
    end -= 1;
  }
  if (from === to && start === end) return;
  // In two steps: a replaced stretch would count as the old one, and undoing an edit there would take the new one away.
  const [first, last] = [positionOf(doc, from), positionOf(doc, to)];
  transaction.insert(last, target.children.slice(start, end)).delete(first, last);
}

function positionOf(doc: Node, index: number): number {
  return doc.children.slice(0, index).reduce((size, { nodeSize }) => size + nodeSize, 0);
}

/** From the first letter that differs to the last. */
function replaceText(transaction: Transaction, target: Node): Transaction {
  const { doc } = transaction;
  const from = doc.content.findDiffStart(target.content);
  const end = doc.content.findDiffEnd(target.content);
  if (from === null || !end) return transaction;
  // The same text may stand on both sides of the difference; it must not count twice.
  const overlap = Math.max(0, from - Math.min(end.a, end.b));
  transaction.replace(from, end.a + overlap, target.slice(from, end.b + overlap));
  const isDone = transaction.doc.eq(target);
  return isDone ? transaction : transaction.replaceWith(0, transaction.doc.content.size, target.content);
}

/** The empty line behind a last block that takes no text at its end belongs to the editor, not to the text: it stays. */
function withTypingArea(next: Node, shown: Node): Node {
  const area = shown.lastChild;
  const stays = area && isTypingArea(area) && needsTrailingParagraph(next);
  return stays ? next.copy(next.content.append(Fragment.from(area))) : next;
}
