/**
 * Turns a document into another one by changing only what differs, so that caret, selection and undo history keep their
 * place in the text around it.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { EditorState, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { replaceStep, ReplaceStep, StepMap } from '@milkdown/kit/prose/transform';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isTypingArea } from '../markdown/empty-lines';
import { needsTrailingParagraph } from '../markdown/note-end';
import { sizeOfChildren } from './changed-ranges';

/** Top-level blocks by their index; `to` is not among them. */
interface Blocks {
  readonly from: number;
  readonly to: number;
}

export function replaceDocument(transaction: Transaction, next: Node): Transaction {
  const { doc, selection } = transaction;
  const target = withTypingArea(withRunningWork(next, doc), doc);
  const own = selection.$head.index(0);
  const kept = findBlock(target.children, doc, own);
  if (kept === undefined) return replaceText(transaction, target);

  // The block with the caret is there in both: what differs may stand on both sides of it.
  replaceBlocks(transaction, { from: own + 1, to: doc.childCount }, target, { from: kept + 1, to: target.childCount });
  replaceBlocks(transaction, { from: 0, to: own }, target, { from: 0, to: kept });
  return transaction;
}

/** Where a block of the document is among others. Of those alike, the one in the same place from the start or from the end is meant. */
function findBlock(blocks: readonly Node[], doc: Node, index: number): number | undefined {
  const block = doc.maybeChild(index);
  const places = [index, index + blocks.length - doc.childCount, ...blocks.keys()];
  return places.find((place) => block && blocks[place]?.eq(block));
}

/** No text holds the blocks of running work. Each stays beside the nearest block that is there in both documents. */
function withRunningWork(next: Node, shown: Node): Node {
  const blocks = [...next.children];
  shown.forEach((work, _, index) => {
    if (!isLiveCaptureBlock(work) || blocks.some((block) => block.eq(work))) return;
    for (let distance = 1; distance <= shown.childCount; distance += 1) {
      const [above, below] = [index - distance, index + distance].map((place) => findBlock(blocks, shown, place));
      const at = above === undefined ? below : above + 1;
      if (at === undefined) continue;
      blocks.splice(at, 0, work);
      return;
    }
  });
  return blocks.length === next.childCount ? next : next.copy(Fragment.from(blocks));
}

/**
 * Brings what differs between `base` and `next` into a document that was edited since it was `base`, and leaves the edits
 * there. Null where both changed the same place: `next` may hold some of these edits already.
 */
export function mergeDocument(transaction: Transaction, base: Node, next: Node): Transaction | null {
  const edit = findDifference(base, transaction.doc);
  if (!edit) return replaceDocument(transaction, next);
  const { from, to, end } = edit;
  const map = new StepMap([from, to - from, end - from]);
  const { tr } = EditorState.create({ doc: base, selection: Selection.near(base.resolve(from)) });
  // The steps go from the end to the start, so none moves the place of another.
  for (const step of replaceDocument(tr, next).steps) {
    const isApart = step instanceof ReplaceStep && (step.to < from || step.from > to);
    const moved = isApart ? step.map(map) : null;
    if (!moved || transaction.maybeStep(moved).failed) return null;
  }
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
  const [first, last] = [sizeOfChildren(doc, 0, from), sizeOfChildren(doc, 0, to)];
  transaction.insert(last, target.children.slice(start, end)).delete(first, last);
}

function replaceText(transaction: Transaction, target: Node): Transaction {
  const { doc } = transaction;
  const difference = findDifference(doc, target);
  if (!difference) return transaction;
  const { from, to, end } = difference;
  const step = replaceStep(doc, from, to, target.slice(from, end));
  const isRight = step?.apply(doc).doc?.eq(target);
  return step && isRight ? transaction.step(step) : transaction.replaceWith(0, doc.content.size, target.content);
}

/** From the first letter that differs to behind the last one, which is `to` in the old document and `end` in the new. */
export function findDifference(old: Node, now: Node): { from: number; to: number; end: number } | null {
  const from = old.content.findDiffStart(now.content);
  const end = old.content.findDiffEnd(now.content);
  if (from === null || !end) return null;
  // The same text may stand on both sides of the difference; it must not count twice.
  const overlap = Math.max(0, from - Math.min(end.a, end.b));
  return { from, to: end.a + overlap, end: end.b + overlap };
}

/** The empty line behind a last block that takes no text at its end belongs to the editor, not to the text: it stays. */
export function withTypingArea(next: Node, shown: Node): Node {
  const area = shown.lastChild;
  const stays = area && isTypingArea(area) && needsTrailingParagraph(next);
  return stays ? next.copy(next.content.append(Fragment.from(area))) : next;
}
