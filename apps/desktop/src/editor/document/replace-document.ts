/**
 * Turns a document into another one by changing only what differs, so that caret, selection and undo history keep their
 * place in the text around it.
 */
import { Fragment, type Node, type ResolvedPos } from '@milkdown/kit/prose/model';
import { EditorState, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { AttrStep, replaceStep, ReplaceStep, StepMap, Transform } from '@milkdown/kit/prose/transform';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isTypingArea } from '../markdown/empty-lines';
import { needsTrailingParagraph } from '../markdown/note-end';
import { sizeOfChildren } from './changed-ranges';

/** Blocks by their index; `to` is not among them. */
interface Blocks {
  readonly from: number;
  readonly to: number;
}

export function replaceDocument(transaction: Transaction, next: Node): Transaction {
  const { doc, selection } = transaction;
  const target = withTypingArea(withRunningWork(next, doc), doc);
  const change = new Transform(doc);
  const isWhole = replaceAround(change, selection.$head, target) && change.doc.eq(target);
  if (!isWhole) return replaceText(transaction, target);
  for (const step of change.steps) transaction.step(step);
  return transaction;
}

/**
 * What differs may stand on both sides of the line with the caret, in its list or table, too, and in the line itself. The steps go
 * from the end to the start. False where the line has no counterpart.
 */
function replaceAround(change: Transform, $caret: ResolvedPos, target: Node, depth = 0): boolean {
  const shown = $caret.node(depth);
  const own = $caret.index(depth);
  const kept = findBlock(target.children, shown, own);
  const place = kept ?? findBlock(target.children, shown, own, hasSameContent) ?? likelyPlace(shown, own, target);
  const [block, next] = [shown.maybeChild(own), target.maybeChild(place)];
  if (!block || !next) return false;
  if (kept === undefined && (block.type !== next.type || depth === $caret.depth)) return false;

  const blocks = { shown, start: $caret.start(depth), target };
  replaceBlocks(change, blocks, { from: own + 1, to: shown.childCount }, { from: place + 1, to: target.childCount });
  if (kept === undefined) {
    const isFound = block.isTextblock
      ? replaceWords(change, block, $caret.start(depth + 1), next)
      : replaceAround(change, $caret, next, depth + 1);
    if (!isFound) return false;
    for (const [name, value] of Object.entries(next.attrs)) {
      if (block.attrs[name] !== value) change.setNodeAttribute($caret.before(depth + 1), name, value);
    }
  }
  replaceBlocks(change, blocks, { from: 0, to: own }, { from: 0, to: place });
  return true;
}

/** False for lines that have nothing in common. */
function replaceWords(change: Transform, line: Node, start: number, next: Node): boolean {
  const difference = findDifference(line, next);
  if (!difference) return true;
  const { from, to, end } = difference;
  change.replace(start + from, start + to, next.slice(from, end));
  return from > 0 || to < line.content.size;
}

/** Where a block went that isn't the same any more: it has kept its place from the start or from the end. */
function likelyPlace({ children }: Node, index: number, target: Node): number {
  const isSameAbove = children.slice(0, index).every((block, place) => target.maybeChild(place)?.eq(block));
  return isSameAbove ? index : index + target.childCount - children.length;
}

/** Where a block is among others. Of those alike, the one in the same place from the start or from the end is meant. */
function findBlock(blocks: readonly Node[], shown: Node, index: number, isSame = isEqual): number | undefined {
  const block = shown.maybeChild(index);
  const places = [index, index + blocks.length - shown.childCount, ...blocks.keys()];
  return places.find((place) => block && blocks[place] && isSame(blocks[place], block));
}

const isEqual = (one: Node, other: Node) => one.eq(other);
/** An item may only have got another number. */
const hasSameContent = (one: Node, other: Node) => one.type === other.type && one.content.eq(other.content);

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
    const isApart = step instanceof AttrStep || (step instanceof ReplaceStep && (step.to < from || step.from > to));
    const moved = isApart ? step.map(map) : null;
    if (!moved || transaction.maybeStep(moved).failed) return null;
  }
  return transaction;
}

interface BlocksOfBoth {
  readonly shown: Node;
  /** Where the shown ones begin in the document. */
  readonly start: number;
  readonly target: Node;
}

function replaceBlocks(
  change: Transform,
  { shown, start: offset, target }: BlocksOfBoth,
  old: Blocks,
  now: Blocks,
): void {
  let [from, to, start, end] = [old.from, old.to, now.from, now.to];
  while (from < to && start < end && shown.child(from).eq(target.child(start))) {
    from += 1;
    start += 1;
  }
  while (from < to && start < end && shown.child(to - 1).eq(target.child(end - 1))) {
    to -= 1;
    end -= 1;
  }
  if (from === to && start === end) return;
  // In two steps: a replaced stretch would count as the old one, and undoing an edit there would take the new one away.
  const [first, last] = [offset + sizeOfChildren(shown, 0, from), offset + sizeOfChildren(shown, 0, to)];
  change.insert(last, target.children.slice(start, end)).delete(first, last);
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
