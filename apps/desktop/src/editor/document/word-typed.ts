/** Tells the letters that people type into words from every other change: nearly all that happens to a note is one. */
import type { Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';
import type { TextRange } from '@/domain/text-ranges';

/** A dozen plugins ask about each letter, one after the other. */
const known = new WeakMap<Transaction, TextRange | null>();

/**
 * Whether all that happened is that somebody wrote on in plain words: a text without formats or any sign that means something in
 * Markdown. Neither the blocks around it nor what the text says to a rule can have changed.
 */
export function isWordTyped(transaction: Transaction): boolean {
  return typedWord(transaction) !== null;
}

/** The same for all that a plugin is asked about at once. */
export function isOneWordTyped([typed, ...others]: readonly Transaction[]): boolean {
  return typed !== undefined && others.length === 0 && isWordTyped(typed);
}

/** Where it stands now. Null for every other change. */
export function typedWord(transaction: Transaction): TextRange | null {
  // It may still get steps after the first has asked.
  if (transaction.steps.length !== 1) return null;
  let word = known.get(transaction);
  if (word === undefined) known.set(transaction, (word = wordOf(transaction)));
  return word;
}

function wordOf(typed: Transaction): TextRange | null {
  const [step] = typed.steps;
  if (!typed.isGeneric || !(step instanceof ReplaceStep) || step.from !== step.to) return null;
  const { firstChild: written, size } = step.slice.content;
  const { $head, empty } = typed.selection;
  if (!written?.isText || written.nodeSize !== size || !empty || $head.pos !== step.from + size) return null;
  const { node, offset } = $head.parent.childBefore($head.parentOffset);
  if (!node?.isText || node.marks.length > 0 || SIGNS.test(node.text ?? '')) return null;
  // At the border of another text the letter may belong to what that one says.
  const isBehindText = $head.parentOffset - offset > size;
  const isInText = $head.parentOffset < offset + node.nodeSize || $head.parent.lastChild === node;
  return isBehindText && isInText ? { from: step.from, to: $head.pos } : null;
}

const SIGNS = /[\n!#$&*/:<=>@[\\\]^_`{|}~]|www\./i;
