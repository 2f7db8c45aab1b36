/**
 * Turns a document into another one and leaves all alone that both hold, at every depth: an item of a list is replaced by
 * itself, and a block that stays keeps its fold and the way in which it is written.
 */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { ReplaceStep, type Transform } from '@milkdown/kit/prose/transform';
import { commonSubsequence } from '@/domain/text-compare/text-diff';
import { sameAttrsIgnoringFold, sameNodeDeep, sizeOfChildren } from './changed-ranges';
import { findDifference, withTypingArea } from './replace-document';

export function turnInto<Change extends Transform>(change: Change, target: Node): Change {
  const next = withTypingArea(target, change.doc);
  // The small steps count only if none failed and the outcome equals the target. Otherwise the
  // whole content is replaced, in the same change and after the steps already made.
  const isDone = changeChildren(change, change.doc, next, 0) && sameNodeDeep(change.doc, next);
  return isDone ? change : change.replaceWith(0, change.doc.content.size, next.content);
}

/** `start` is where the children begin. Goes from the last to the first, so that none moves the place of another. */
function changeChildren(change: Transform, old: Node, next: Node, start: number): boolean {
  let [oldEnd, nextEnd] = [old.childCount, next.childCount];
  // The pair before the first child lets the loop also reach the run in front of the first kept
  // one. With A, B, C becoming A, X, C, the runs are: nothing behind C, B to X, nothing before A.
  const kept = [[-1, -1] as const, ...keptChildren(old, next)];
  // `every` stops at the first step that fails, and the caller then replaces everything.
  return kept.toReversed().every(([oldIndex, nextIndex]) => {
    const isChanged = changeRun(change, [old, oldIndex + 1, oldEnd], [next, nextIndex + 1, nextEnd], start);
    [oldEnd, nextEnd] = [oldIndex, nextIndex];
    return isChanged;
  });
}

/**
 * `to` is the index behind the last child of the run.
 */
type Run = readonly [parent: Node, from: number, to: number];

function changeRun(change: Transform, [old, from, to]: Run, [next, nextFrom, nextTo]: Run, start: number): boolean {
  const [removed, added] = [old.children.slice(from, to), next.children.slice(nextFrom, nextTo)];
  const isPair = (node: Node, index: number) => isSameShell(node, added[index]);
  if (removed.length === 0 && added.length === 0) return true;
  // As many blocks as before, each with the same shell as its partner, are changed from within.
  // Any other run is replaced as a whole.
  if (removed.length === added.length && removed.every(isPair)) {
    let end = start + sizeOfChildren(old, 0, to);
    return removed.toReversed().every((node, index) => {
      // Two blocks of sizes 5 and 6 at the start give `end` 11, then 5, then 0. Their contents
      // begin at 6 and at 1.
      end -= node.nodeSize;
      const other = added[added.length - 1 - index];
      return other !== undefined && changeContent(change, node, other, end + 1);
    });
  }
  const [first, last] = [start + sizeOfChildren(old, 0, from), start + sizeOfChildren(old, 0, to)];
  // Either side may be empty, which makes this a plain insertion or deletion. `maybeStep` reports
  // a failure instead of throwing.
  return !change.maybeStep(new ReplaceStep(first, last, new Slice(Fragment.from(added), 0, 0))).failed;
}

/**
 * A leaf has no content to change from within, so its run is replaced.
 */
function isSameShell(node: Node, other: Node | undefined): boolean {
  return node.type === other?.type && !node.isLeaf && sameAttrsIgnoringFold(node, other);
}

function changeContent(change: Transform, old: Node, next: Node, start: number): boolean {
  if (!old.isTextblock) return changeChildren(change, old, next, start);
  const difference = findDifference(old, next);
  if (!difference) return true;
  // `from` and `to` count in the old line, `from` and `end` in the new one; the text before `from`
  // is common to both.
  const { from, to, end } = difference;
  return !change.maybeStep(new ReplaceStep(start + from, start + to, next.slice(from, end))).failed;
}

/**
 * Reached by 2000 by 2000 children. Beyond it, only the equal ones at the beginning and end are
 * kept.
 */
const MOST_PAIRS = 4_000_000;

/** The children that both hold in the same order, by their indexes. */
function keptChildren(old: Node, next: Node): (readonly [number, number])[] {
  const shorter = Math.min(old.childCount, next.childCount);
  let start = 0;
  while (start < shorter && sameNodeDeep(old.child(start), next.child(start))) start += 1;
  let end = 0;
  while (
    end < shorter - start &&
    sameNodeDeep(old.child(old.childCount - 1 - end), next.child(next.childCount - 1 - end))
  ) {
    end += 1;
  }

  const [oldRest, nextRest] = [old, next].map(({ children }) => children.slice(start, children.length - end)) as [
    Node[],
    Node[],
  ];
  // Both lists must be named by the same function, or equal names wouldn't mean equal nodes.
  const nameOf = createNames();
  const isShort = oldRest.length * nextRest.length <= MOST_PAIRS;
  const between = isShort ? commonSubsequence(oldRest.map(nameOf), nextRest.map(nameOf)) : [];
  const indexes = (count: number) => Array.from({ length: count }, (_, index) => index);
  return [
    ...indexes(start).map((index) => [index, index] as const),
    ...between.map(([oldIndex, nextIndex]) => [start + oldIndex, start + nextIndex] as const),
    ...indexes(end).map((index) => [old.childCount - end + index, next.childCount - end + index] as const),
  ];
}

/** Nodes that look the same get the same name. */
function createNames(): (node: Node) => string {
  const known = new Map<string, Node[]>();
  return (node) => {
    const text = node.textContent;
    const alike = known.get(text) ?? [];
    known.set(text, alike);
    const found = alike.findIndex((other) => sameNodeDeep(other, node));
    // The number tells apart nodes with the same text: a paragraph "a" is "0 a", and a heading "a"
    // after it "1 a". `push` returns the new length, hence the minus one.
    return `${found < 0 ? alike.push(node) - 1 : found} ${text}`;
  };
}
