/**
 * Turns a document into another one by changing only what differs, so that caret, selection and undo history keep their
 * place in the text around it.
 */
import { Fragment, type Node, type NodeType, type ResolvedPos } from '@milkdown/kit/prose/model';
import { Selection, type Transaction } from '@milkdown/kit/prose/state';
import { type Mapping, replaceStep, Transform } from '@milkdown/kit/prose/transform';
import { commonEdges } from '@/domain/text-compare/common-edges';
import { wordDiff } from '@/domain/text-compare/word-diff';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isTypingArea } from '../markdown/empty-lines';
import { needsTrailingParagraph } from '../markdown/note-end';
import { sizeOfChildren } from './changed-ranges';

/** Blocks by their index; `to` is not among them. */
interface Blocks {
  readonly from: number;
  readonly to: number;
}

/** Puts `now` in the place of the blocks `old`, which end at a place. Its steps go from the end to the start. */
export type ReplaceBlocks = (change: Transform, end: number, old: readonly Node[], now: readonly Node[]) => void;

/** `replace` is asked for those blocks around the caret that differ. */
export function replaceDocument(
  transaction: Transaction,
  next: Node,
  replace: ReplaceBlocks = replaceWhole,
): Transaction {
  const { doc, selection } = transaction;
  const target = withTypingArea(withRunningWork(next, doc), doc);
  const change = new Transform(doc);
  replaceAround(change, selection.$head, { target, replace });
  if (!change.doc.eq(target)) return replaceText(transaction, target);
  for (const step of change.steps) transaction.step(step);
  return withCaretBehindWords(transaction, selection, change.mapping);
}

/**
 * Keeps the caret before what others wrote right behind it. `shown` is the selection before the changes of `mapping`.
 */
export function withCaretBehindWords(transaction: Transaction, shown: Selection, mapping: Mapping): Transaction {
  const place = mapping.map(shown.head, -1);
  const stays = !shown.empty || shown.$head.parentOffset === 0 || place === transaction.selection.head;
  return stays ? transaction : transaction.setSelection(Selection.near(transaction.doc.resolve(place)));
}

/**
 * What differs may stand on both sides of the caret: in its line, and in the list or table around it, too. The steps go from the
 * end to the start. A line without a counterpart goes, and all that is new there comes behind it.
 */
function replaceAround(change: Transform, $caret: ResolvedPos, { target, replace }: Wanted, depth = 0): void {
  const shown = $caret.node(depth);
  const own = $caret.index(depth);
  const kept = findBlock(target.children, shown, own);
  const place = kept ?? findBlock(target.children, shown, own, hasSameContent) ?? rewrittenPlace(shown, own, target);
  const [block, next] = [shown.maybeChild(own), place === undefined ? null : target.maybeChild(place)];
  const blocks = { shown, start: $caret.start(depth), target, replace };
  if (place === undefined || !block || !next || (kept === undefined && depth === $caret.depth)) {
    replaceBlocks(change, blocks, { from: 0, to: shown.childCount }, { from: 0, to: target.childCount });
    return;
  }

  replaceBlocks(change, blocks, { from: own + 1, to: shown.childCount }, { from: place + 1, to: target.childCount });
  if (kept === undefined) {
    if (block.isTextblock) replaceWords(change, $caret, next);
    else replaceAround(change, $caret, { target: next, replace }, depth + 1);
    const start = $caret.before(depth + 1);
    if (block.type === next.type) replaceAttributes(change, start, block, next);
    else change.setNodeMarkup(start, next.type, next.attrs);
  }
  replaceBlocks(change, blocks, { from: 0, to: own }, { from: 0, to: place });
}

/** The text; in a line, one letter for each position. */
export function placedText(content: Fragment): string {
  return content.textBetween(0, content.size, '\n', '\ufffc');
}

/**
 * Replaces what differs in the caret's line, before and behind the caret separately, so that the caret keeps its place.
 */
function replaceWords(change: Transform, $caret: ResolvedPos, next: Node): void {
  const { parent: line, parentOffset: caret } = $caret;
  const whole = findDifference(line, next);
  const isAround = whole && whole.from <= caret && caret <= whole.to;
  const [old, now] = isAround
    ? [caret, placeInWords(placedText(line.content), placedText(next.content), caret)]
    : [0, 0];
  const sides = [
    [line.cut(old), next.cut(now), old],
    [line.cut(0, old), next.cut(0, now), 0],
  ] as const;
  for (const [before, after, offset] of sides) {
    const difference = findDifference(before, after);
    if (!difference) continue;
    const { from, to, end } = difference;
    // The blank before the caret's words belongs to them: what came between it and them would go when they are undone.
    const blank = offset === 0 && from === to && isBlankAt(before, from - 1) && isBlankAt(after, end - 1) ? 1 : 0;
    const start = $caret.start() + offset - blank;
    change.replace(start + from, start + to, after.slice(from - blank, end - blank));
  }
}

const isBlankAt = (line: Node, place: number) => placedText(line.content).charAt(place) === ' ';

/** Where a place in a line is after words around it changed. Between two words it doesn't come into the middle of one. */
function placeInWords(old: string, now: string, place: number): number {
  const gap = gapBefore(old, place);
  if (gap > 0) {
    const end = placeInWords(old.slice(0, place - gap) + old.slice(place), now, place - gap);
    return end + Math.min(gap, /^\s*/.exec(now.slice(end))?.[0].length ?? 0);
  }
  const next = likelyPlace(old, now, place);
  return isInWord(now, next) && !isInWord(old, place) ? next + (/^\S+/.exec(now.slice(next))?.[0].length ?? 0) : next;
}

/** How many blanks were typed behind a word for the next one, which is to stand at a place. No file holds them at the end of a line. */
export function gapBefore(letters: string, place: number): number {
  const words = letters.slice(0, place).trimEnd();
  return words === '' || /^\S/.test(letters.slice(place)) ? 0 : place - words.length;
}

/** The place in the new text: exact where the text stayed, otherwise beside what is left of the word around it. */
function likelyPlace(old: string, now: string, place: number): number {
  const { segments } = wordDiff(old, now);
  let [start, end] = [0, 0];
  for (const [index, { type, text }] of segments.entries()) {
    const offset = place - start;
    if (type === 'same' && offset <= text.length) return end + offset;
    if (type === 'del' && offset < text.length) {
      const next = segments[index + 1];
      const word = next?.type === 'add' ? next.text : '';
      if (word.endsWith(text.slice(offset))) return end + word.length - text.length + offset;
      return end + (word.startsWith(text.slice(0, offset)) ? offset : word.length);
    }
    if (type !== 'add') start += text.length;
    if (type !== 'del') end += text.length;
  }
  return end;
}

/** Whether letters stand on both sides of a place. */
export function isInWord(letters: string, place: number): boolean {
  return /^\S\S$/.test(letters.slice(Math.max(0, place - 1), place + 1));
}

/** Where a block went whose text changed: it has kept a neighbour, or its place from the start or from the end. */
function rewrittenPlace(shown: Node, index: number, target: Node): number | undefined {
  const { children } = target;
  const isSameCount = shown.childCount === children.length;
  // A cell belongs to its column, whatever it says.
  if (isSameCount && shown.type.spec['tableRole'] === 'row') return index;
  const [above = -2, below = -1] = [-1, 1].map((side) => findBlock(children, shown, index + side, hasSameContent));
  const places = [above + 1, below - 1, index, index + children.length - shown.childCount];
  if (shown.childCount === 1) places.push(...children.keys());
  const block = shown.maybeChild(index);
  return places.find((place) => {
    const next = children[place];
    if (!block || !next || !canBecome(block.type, next.type)) return false;
    // Where the block was deleted, one that stood beside it has its place.
    if (shown.children.some((other) => hasSameContent(other, next))) return false;
    const [old, now] = [placedText(block.content), placedText(next.content)];
    return old === '' ? isSameCount : isReworded(old, now);
  });
}

/** A line may be a heading now. */
export function canBecome(type: NodeType, next: NodeType): boolean {
  const areLines = [type, next].every(({ isTextblock, spec }) => isTextblock && !spec.code);
  return type === next || (areLines && type.compatibleContent(next));
}

const WORDS = /[\p{L}\p{M}\p{N}]+/gu;

/** Whether something of a text is left: a word, half of its letters, or all but what came or went in one place. */
function isReworded(old: string, now: string): boolean {
  const [shorter, longer] = [Math.min(old.length, now.length), Math.max(old.length, now.length)];
  const { start, end } = commonEdges(old, now);
  const words = new Set(old.match(WORDS));
  return (
    start + end === shorter || 2 * (start + end) > longer || now.match(WORDS)?.some((word) => words.has(word)) === true
  );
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

/**
 * Takes over the blocks of running work, which no text holds, each beside the nearest block that both documents have.
 */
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

interface Wanted {
  readonly target: Node;
  readonly replace: ReplaceBlocks;
}

interface BlocksOfBoth extends Wanted {
  readonly shown: Node;
  /** Where the shown ones begin in the document. */
  readonly start: number;
}

function replaceBlocks(
  change: Transform,
  { shown, start: offset, target, replace }: BlocksOfBoth,
  old: Blocks,
  now: Blocks,
): void {
  let [from, to, start, end] = [old.from, old.to, now.from, now.to];
  let first = offset + sizeOfChildren(shown, 0, from);
  let last = first + sizeOfChildren(shown, from, to);
  while (from < to && start < end && hasSameContent(shown.child(from), target.child(start))) {
    replaceAttributes(change, first, shown.child(from), target.child(start));
    first += shown.child(from).nodeSize;
    from += 1;
    start += 1;
  }
  while (from < to && start < end && hasSameContent(shown.child(to - 1), target.child(end - 1))) {
    to -= 1;
    end -= 1;
    last -= shown.child(to).nodeSize;
    replaceAttributes(change, last, shown.child(to), target.child(end));
  }
  if (from < to || start < end)
    replace(change, last, shown.children.slice(from, to), target.children.slice(start, end));
}

/** In two steps: a replaced stretch would count as the old one, and undoing an edit there would take the new one away. */
export function replaceWhole(change: Transform, end: number, old: readonly Node[], now: readonly Node[]): void {
  const size = old.reduce((sum, { nodeSize }) => sum + nodeSize, 0);
  change.insert(end, now).delete(end - size, end);
}

export function replaceAttributes(change: Transform, place: number, block: Node, next: Node): void {
  for (const [name, value] of Object.entries(next.attrs)) {
    if (block.attrs[name] !== value) change.setNodeAttribute(place, name, value);
  }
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
export interface Difference {
  readonly from: number;
  readonly to: number;
  readonly end: number;
}

export function findDifference(old: Node, now: Node): Difference | null {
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
