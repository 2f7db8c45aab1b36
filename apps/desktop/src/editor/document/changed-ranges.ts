/**
 * What a change touched, so that no plugin looks at the whole note after a key stroke. Folding or renumbering a heading
 * changes its attributes only and does not count as a change of the text.
 */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import { Selection, type Transaction } from '@milkdown/kit/prose/state';
import {
  AddMarkStep,
  Mapping,
  RemoveMarkStep,
  ReplaceAroundStep,
  ReplaceStep,
  StepMap,
} from '@milkdown/kit/prose/transform';
import { clamp } from '@/domain/numbers';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import type { NoteAttributes } from '@/text/note-schema/note-types';
import { isWordTyped, typedWord } from './word-typed';

export const FOLD_ATTRIBUTES: ReadonlySet<string> = new Set<keyof NoteAttributes<'heading'>>([
  'collapsed',
  'foldSize',
  'id',
]);
const TEXT_STEPS = [ReplaceStep, ReplaceAroundStep, AddMarkStep, RemoveMarkStep];

export function clampRange(doc: Node, from: number, to: number): TextRange {
  const start = clamp(from, 0, doc.content.size);
  return { from: start, to: clamp(to, start, doc.content.size) };
}

/** Where a range stands after a change. What is written at its edges doesn't belong to it. */
export function mapRangeInward({ from, to }: TextRange, mapping: Mapping): TextRange & { readonly isDeleted: boolean } {
  const [start, end] = [mapping.mapResult(from, 1), mapping.mapResult(to, -1)];
  return { from: start.pos, to: Math.max(start.pos, end.pos), isDeleted: start.deleted && end.deleted };
}

export function changedRangesOfTransaction(transaction: Transaction, doc: Node): readonly TextRange[] {
  return changedRangesOfTransactions([transaction], doc);
}

interface KnownRanges {
  readonly count: number;
  readonly ranges: readonly TextRange[];
}

/** By the last transaction: a dozen plugins ask for the same ones, and after a replacement everywhere it takes long to tell. */
const known = new WeakMap<Transaction, KnownRanges>();

/** The changed ranges of transactions that were applied one after another, in the document after the last one. */
export function changedRangesOfTransactions(transactions: readonly Transaction[], doc: Node): readonly TextRange[] {
  const last = transactions.at(-1);
  const before = last && known.get(last);
  if (before?.count === transactions.length && doc === last?.doc) return before.ranges;
  const word = last && transactions.length === 1 ? typedWord(last) : null;
  const ranges = word ? [word] : rangesAfter(transactions, doc);
  if (doc === last?.doc) known.set(last, { count: transactions.length, ranges });
  return ranges;
}

function rangesAfter(transactions: readonly Transaction[], doc: Node): TextRange[] {
  // A format over a long note is thousands of steps, which move nothing.
  const maps = transactions.flatMap(({ mapping }) => mapping.maps).filter((map) => map !== StepMap.empty);
  const ranges: TextRange[] = [];
  maps.forEach((map, index) => {
    const rest = new Mapping(maps.slice(index + 1));
    map.forEach((_oldStart, _oldEnd, newStart, newEnd) => {
      ranges.push(clampRange(doc, rest.map(newStart, -1), rest.map(newEnd, 1)));
    });
  });
  return mergeRanges(ranges);
}

/** The caret at the end of the last text that a transaction has changed so far. */
export function endOfChange(tr: Transaction): Selection {
  return Selection.near(tr.doc.resolve(changedRangesOfTransaction(tr, tr.doc).at(-1)?.to ?? 0), -1);
}

/** A deletion leaves an empty range. What stands behind it now may be concerned, too, where the note goes on. */
export function withNextNode(doc: Node, ranges: readonly TextRange[]): TextRange[] {
  return ranges.map(({ from, to }) => clampRange(doc, from, Math.max(to, from + 1)));
}

/** Each end that lies inside a textblock moves to the edge of that textblock's content. */
export function widenToTextblocks(doc: Node, ranges: readonly TextRange[]): TextRange[] {
  const widened = ranges.map((range) => {
    const { from, to } = clampRange(doc, range.from, range.to);
    const $from = doc.resolve(from);
    const $to = doc.resolve(to);
    return clampRange(doc, $from.parent.isTextblock ? $from.start() : from, $to.parent.isTextblock ? $to.end() : to);
  });
  return mergeRanges(widened);
}

export function sameAttrsIgnoringFold(a: Node, b: Node): boolean {
  if (a.attrs === b.attrs) return true;
  const names = new Set([...Object.keys(a.attrs), ...Object.keys(b.attrs)]);
  return [...names].every(
    (name) =>
      FOLD_ATTRIBUTES.has(name) ||
      a.attrs[name] === b.attrs[name] ||
      JSON.stringify(a.attrs[name]) === JSON.stringify(b.attrs[name]),
  );
}

export function sameNodeShallow(a: Node, b: Node): boolean {
  return a === b || (sameKind(a, b) && a.content.eq(b.content));
}

/** The same text and structure at every depth, whatever is folded. */
export function sameNodeDeep(a: Node, b: Node): boolean {
  if (a === b) return true;
  if (!sameKind(a, b) || a.childCount !== b.childCount) return false;
  return a.isText ? a.text === b.text : a.children.every((child, index) => sameNodeDeep(child, b.child(index)));
}

function sameKind(a: Node, b: Node): boolean {
  return a.type === b.type && a.marks.length === b.marks.length && a.hasMarkup(a.type, a.attrs, b.marks)
    ? sameAttrsIgnoringFold(a, b)
    : false;
}

/** The smallest range of whole blocks in which the new node differs from the old one, in the new node's positions. */
export function findChangedRange(oldNode: Node, newNode: Node, offset = 0): TextRange | null {
  const shorter = Math.min(oldNode.childCount, newNode.childCount);
  let start = 0;
  while (start < shorter && sameNodeShallow(oldNode.child(start), newNode.child(start))) start += 1;
  if (start === oldNode.childCount && start === newNode.childCount) return null;

  let oldEnd = oldNode.childCount;
  let newEnd = newNode.childCount;
  while (oldEnd > start && newEnd > start && sameNodeShallow(oldNode.child(oldEnd - 1), newNode.child(newEnd - 1))) {
    oldEnd -= 1;
    newEnd -= 1;
  }

  const from = offset + sizeOfChildren(newNode, 0, start);
  const range = { from, to: from + sizeOfChildren(newNode, start, newEnd) };
  if (oldEnd - start !== 1 || newEnd - start !== 1) return range;

  const [before, after] = [oldNode.child(start), newNode.child(start)];
  if (before.type !== after.type || after.isTextblock || after.isLeaf) return range;
  return findChangedRange(before, after, from + 1) ?? range;
}

/** The size of the children from index `from` up to, but without, the one at `to`. */
export function sizeOfChildren({ children }: Node, from: number, to: number): number {
  return children.slice(from, to).reduce((size, { nodeSize }) => size + nodeSize, 0);
}

interface KnownStay {
  readonly count: number;
  readonly stays: boolean;
}

/** A dozen plugins ask about each key. A transaction may still get steps after the first has asked. */
const knownStays = new WeakMap<Transaction, KnownStay>();

/** True when a transaction only edited inside textblocks: typing and deleting do, splitting and joining don't. */
export function stepsStayInTextblocks(transaction: Transaction, accept?: (place: ResolvedPos) => boolean): boolean {
  if (accept && isWordTyped(transaction)) return accept(transaction.selection.$head);
  if (accept) return allStepsStay(transaction, accept);
  const count = transaction.steps.length;
  const known = knownStays.get(transaction);
  if (known?.count === count) return known.stays;
  const stays = isWordTyped(transaction) || allStepsStay(transaction);
  knownStays.set(transaction, { count, stays });
  return stays;
}

function allStepsStay(transaction: Transaction, accept?: (place: ResolvedPos) => boolean): boolean {
  return transaction.steps.every((step, index) => {
    if (!TEXT_STEPS.some((kind) => step instanceof kind)) return false;
    const before = transaction.docs[index];
    const after = transaction.docs[index + 1] ?? transaction.doc;
    if (!before) return false;

    let stays = true;
    step.getMap().forEach((oldStart, oldEnd, newStart, newEnd) => {
      stays &&= inOneTextblock(before, oldStart, oldEnd, accept) && inOneTextblock(after, newStart, newEnd, accept);
    });
    return stays;
  });
}

function inOneTextblock(doc: Node, from: number, to: number, accept?: (place: ResolvedPos) => boolean): boolean {
  const $from = doc.resolve(from);
  return $from.parent.isTextblock && $from.sameParent(doc.resolve(to)) && (accept?.($from) ?? true);
}
