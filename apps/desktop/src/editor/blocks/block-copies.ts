/**
 * Blocks that come and go as a whole: copies and deletions. Neither is made of a recording that runs, and folded headings
 * hide afterwards what they hid before.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { foldedChildIndexes, foldedRanges, holdsLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { updateFoldSizes } from '@/text/heading-fold/sizes';
import { noteTypes } from '@/text/note-schema/note-types';
import { type BlockMove, type BlockRun, childStart, noteBlocks, topLevelBlockAt } from './block-moves';

/** Puts a copy behind the run. Once the cursor has its place, the caller still has to `keepFolds`. */
export function copyRun({ doc, tr }: EditorState, { first, last }: BlockRun): BlockMove | null {
  const nodes = doc.children.slice(first, last + 1);
  if (nodes.some(holdsLiveCaptureBlock)) return null;
  const at = childStart(noteBlocks(doc), last + 1);
  return { transaction: tr.insert(at, nodes), at };
}

/** The cursor goes into the next text. A note that loses its last block gets a line to write in. */
export function deleteRun({ doc, schema, tr }: EditorState, { first, last }: BlockRun): Transaction | null {
  const nodes = doc.children.slice(first, last + 1);
  if (nodes.some(holdsLiveCaptureBlock)) return null;
  const from = childStart(noteBlocks(doc), first);
  const to = childStart(noteBlocks(doc), last + 1);
  if (nodes.length === doc.childCount) tr.replaceWith(from, to, noteTypes({ schema }).paragraph.create());
  else tr.delete(from, to);
  const place = tr.doc.resolve(from);
  // A divider or a picture isn't selected: the next letter would take its place.
  const text = Selection.findFrom(place, 1, true) ?? Selection.findFrom(place, -1, true);
  return keepFolds(tr.setSelection(text ?? Selection.near(place)), doc);
}

/**
 * Corrects the folds after blocks were copied, so that each hides what it hid and nothing more, and moves the caret out
 * of them.
 */
export function keepFolds(transaction: Transaction, before: Node): Transaction {
  updateFoldSizes(transaction, foldedRanges(before));
  const { doc, selection } = transaction;
  const index = topLevelBlockAt(doc, selection.from)?.index ?? 0;
  const visible = nearestVisible(doc, index);
  if (visible === index) return transaction;
  return transaction.setSelection(Selection.near(doc.resolve(childStart(noteBlocks(doc), visible))));
}

/** The visible block nearest to this one, the lower of two that are as near. A folded heading is visible itself. */
function nearestVisible(document: Node, index: number): number {
  const hidden = foldedChildIndexes(document);
  if (!hidden.has(index)) return index;
  const visible = [...document.children.keys()].filter((other) => !hidden.has(other));
  return visible.reduce((nearest, other) => (Math.abs(other - index) <= Math.abs(nearest - index) ? other : nearest));
}
