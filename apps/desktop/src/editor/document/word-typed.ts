/** Tells the letters that people type into words from every other change: nearly all that happens to a note is one. */
import type { Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';

/** A dozen plugins ask about each letter, one after the other. */
const known = new WeakMap<readonly Transaction[], boolean>();

/**
 * Whether all that happened is that somebody wrote on in plain words: a text without formats or any sign that means something in
 * Markdown. Neither the blocks around it nor what the text says to a rule can have changed.
 */
export function isWordTyped(transactions: readonly Transaction[]): boolean {
  const answer = known.get(transactions) ?? isWord(transactions);
  known.set(transactions, answer);
  return answer;
}

function isWord([typed, ...others]: readonly Transaction[]): boolean {
  const [step, ...further] = typed?.steps ?? [];
  if (!typed?.isGeneric || others.length > 0 || further.length > 0) return false;
  if (!(step instanceof ReplaceStep) || step.from !== step.to) return false;
  const { firstChild: written, size } = step.slice.content;
  const { $head, empty } = typed.selection;
  if (!written?.isText || written.nodeSize !== size || !empty || $head.pos !== step.from + size) return false;
  const { node, offset } = $head.parent.childBefore($head.parentOffset);
  if (!node?.isText || node.marks.length > 0 || SIGNS.test(node.text ?? '')) return false;
  // At the border of another text the letter may belong to what that one says.
  const isBehindText = $head.parentOffset - offset > size;
  return isBehindText && ($head.parentOffset < offset + node.nodeSize || $head.parent.lastChild === node);
}

const SIGNS = /[\n!#$&*/:<=>@[\\\]^_`{|}~]|www\./i;
