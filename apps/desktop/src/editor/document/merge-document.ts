/**
 * Brings a text that was changed elsewhere into a note in which somebody writes. What the person typed since the host heard of
 * the note stays where it was typed, and what others wrote at the same place stands beside it.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { EditorState, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { AttrStep, ReplaceStep, type Step, StepMap, Transform } from '@milkdown/kit/prose/transform';
import { wordDiff } from '@/domain/text-compare/word-diff';
import { isNode } from '@/text/note-schema/note-types';
import {
  type Difference,
  findDifference,
  isInWord,
  placedText,
  replaceDocument,
  withCaretBehindWords,
  withTypingArea,
} from './replace-document';
import { replaceReworded } from './replace-reworded';

/**
 * `known` is the document before the person's edits, and `next` the one that others made of it. `join` is asked where others changed
 * something between those edits, and gives the document of both, unless they changed the same words. Null where both changed the format
 * of the same words, or the same stretch of several lines.
 */
export function mergeDocument(
  transaction: Transaction,
  known: Node,
  next: Node,
  join: () => Node | null = () => null,
): Transaction | null {
  const { doc: edited, selection } = transaction;
  const base = withTypingArea(known, edited);
  const edit = findEdit(base, edited, selection.head);
  if (!edit) return replaceDocument(transaction, next, replaceReworded);
  const heard = withHeardWords(base, edited, edit, next);
  if (heard) return mergeDocument(transaction, heard, next, join);

  const { from, to, end } = edit;
  const { steps } = replaceAt(from, base, next);
  const isShared = (step: Step) => step instanceof ReplaceStep && step.to >= from && step.from <= to;
  let replaced = to;
  if (from < to && steps.some(isShared)) {
    const joined = join();
    if (joined) return replaceDocument(transaction, joined, replaceReworded);
    if (!isRewritten(base, edited, edit)) return null;
    // The person wrote over words that others changed: those stay behind the new ones.
    transaction.replace(end, end, base.slice(from, to));
    replaced = from;
  }
  const map = new StepMap([from, replaced - from, end - from]);
  // The steps go from the end to the start, so none moves the place of another.
  for (const step of steps) {
    if (step instanceof ReplaceStep && isShared(step)) {
      replaceBeside(transaction, step, from, end);
      continue;
    }
    const moved = step.map(map);
    if (!moved || transaction.maybeStep(moved).failed) return null;
  }
  keepApart(transaction, edited, edit);
  return withCaretBehindWords(transaction, selection, transaction.mapping);
}

/** Where a letter could be the typed one or the same one beside it, it is the one before the caret. */
function findEdit(base: Node, edited: Node, caret: number): Difference | null {
  const edit = findDifference(withoutNumbers(base), withoutNumbers(edited));
  if (!edit) return null;
  const { from, to, end } = edit;
  const start = from - (end - caret);
  const isBefore = from === to && caret < end && start >= 0 && start <= caret;
  if (!isBefore || !edited.slice(start, from).eq(edited.slice(caret, end))) return edit;
  return { from: start, to: start, end: caret };
}

/** A new line in a numbered list changes all numbers below it, which is no edit of those lines. */
function withoutNumbers(block: Node): Node {
  if (block.isTextblock || block.isLeaf) return block;
  const content = Fragment.from(block.children.map(withoutNumbers));
  return isNode(block, 'list_item') ? block.type.create({ ...block.attrs, label: '' }, content) : block.copy(content);
}

/**
 * Whoever asks for the note's text in the middle of an edit, and gives it back changed, has the first typed words in it. Gives the
 * document that was asked for, or null: then less must change from there than from `base`, and nothing takes these words away.
 */
function withHeardWords(base: Node, edited: Node, { from, to, end }: Difference, next: Node): Node | null {
  const { steps, mapping, doc } = replaceAt(from, edited, next);
  const changed = steps.flatMap((step) => {
    if (step instanceof AttrStep) return step.pos >= from ? [step.pos] : [];
    return step instanceof ReplaceStep && step.from < end && step.to > from ? [step.from] : [];
  });
  const until = Math.min(end, ...changed);
  const letters = until > from ? lettersIn(edited, from, until) : 0;
  if (letters === 0) return null;
  const isOtherWord = isInWord(...lineAround(doc, mapping.map(until, -1)));
  if (isOtherWord && !(until === end && isInWord(...lineAround(edited, end)))) return null;

  const heard = new Transform(base).replace(from, to, edited.slice(from, until)).doc;
  const isTaken = replaceAt(until, heard, next).steps.some(
    (step) =>
      step instanceof ReplaceStep &&
      step.from < until &&
      step.to > from &&
      lettersIn(heard, Math.max(step.from, from), Math.min(step.to, until)) > 0,
  );
  return !isTaken && changedLetters(base, next) - changedLetters(heard, next) >= letters ? heard : null;
}

function lettersIn(doc: Node, from: number, to: number): number {
  return countLetters(placedText(doc.slice(from, to).content));
}

function changedLetters(doc: Node, next: Node): number {
  const { segments } = wordDiff(placedText(doc.content), placedText(next.content));
  return segments.reduce((count, { type, text }) => count + (type === 'same' ? 0 : countLetters(text)), 0);
}

const countLetters = (text: string) => text.replaceAll(/\s/g, '').length;

function replaceAt(caret: number, doc: Node, next: Node): Transaction {
  return replaceDocument(
    EditorState.create({ doc, selection: Selection.near(doc.resolve(caret)) }).tr,
    next,
    replaceReworded,
  );
}

/** Whether other words stand in the same line now, and not the same ones in another format. */
function isRewritten(base: Node, edited: Node, { from, to, end }: Difference): boolean {
  const $from = base.resolve(from);
  const isInLine = $from.parent.isTextblock && $from.sameParent(base.resolve(to));
  return isInLine && placedText(base.slice(from, to).content) !== placedText(edited.slice(from, end).content);
}

/** Does on both sides of the typed words what a step does around them. Of a line that goes, they stay as one. */
function replaceBeside(transaction: Transaction, step: ReplaceStep, from: number, end: number): void {
  const { from: start, to: stop, slice } = step;
  const size = end - from;
  const typed = placedText(transaction.doc.slice(from, end).content);
  if (start < from && stop > from && typed.trim() === '') {
    transaction.replace(start, stop + size, slice);
  } else if (stop <= from && (start < stop || goesOn(transaction.doc, from, placedText(slice.content)))) {
    transaction.step(step);
  } else {
    transaction.replace(Math.max(start, from) + size, stop + size, slice);
    const blanks = /^ */.exec(typed)?.[0].length ?? 0;
    if (start < from) transaction.delete(start, from + blanks);
  }
}

/** Whether letters belong to the word that ends at a place: "a" becomes "an". */
function goesOn(doc: Node, place: number, letters: string): boolean {
  const [line, end] = lineAround(doc, place);
  return /[\p{L}\p{M}\p{N}]$/u.test(line.slice(0, end)) && /^[\p{L}\p{M}\p{N}]/u.test(letters);
}

/** Typed words that were words of their own don't run into those of others. */
function keepApart(transaction: Transaction, edited: Node, { from, end }: Difference): void {
  if (from === end) return;
  for (const [place, side] of [
    [end, -1],
    [from, 1],
  ] as const) {
    const now = transaction.mapping.map(place, side);
    const isJoined = isInWord(...lineAround(transaction.doc, now)) && !isInWord(...lineAround(edited, place));
    if (isJoined) transaction.insertText(' ', now);
  }
}

/** The letters of the line around a place, and where it is among them. */
function lineAround(doc: Node, place: number): [letters: string, place: number] {
  const { parent, parentOffset } = doc.resolve(place);
  return parent.isTextblock ? [placedText(parent.content), parentOffset] : ['', 0];
}
