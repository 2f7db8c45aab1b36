/**
 * What a person does with a whole block: move, duplicate, delete. Each is one step to undo, answers whether it was done, and
 * leaves hidden under folded headings what was hidden.
 */
import { closeHistory } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import { Selection, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { foldedChildIndexes, foldedRanges } from '@/text/heading-fold/ranges';
import { updateFoldSizes } from '@/text/heading-fold/sizes';
import { noteTypes } from '@/text/note-schema/note-types';
import { animateBlockReorder, beforePaint, rememberBlockTops } from './block-motion';
import {
  type BlockContainer,
  blockContainerAt,
  carrySelection,
  childStart,
  type MoveDirection,
  moveBlockTransaction,
  moveByOneTransaction,
  noteBlocks,
  topLevelBlockAt,
} from './block-moves';
import { blockElement } from './drawn-blocks';

export function moveBlockByOne(view: EditorView, pos: number, direction: MoveDirection): boolean {
  const { doc } = view.state;
  const block = topLevelBlockAt(doc, pos);
  const transaction = moveByOneTransaction(view.state, pos, direction);
  if (!block || !transaction) return false;
  return moveInSight(view, transaction, blockContainerAt(doc, block.start), block.index + direction);
}

/** `insertIndex` is the neighbour before which the block lands, counted before the move. */
export function moveBlockTo(view: EditorView, pos: number, insertIndex: number): boolean {
  const move = moveBlockTransaction(view.state, pos, insertIndex);
  if (!move) return false;
  const { transaction, at } = move;
  return moveInSight(view, transaction, blockContainerAt(view.state.doc, pos), transaction.doc.resolve(at).index());
}

function moveInSight(view: EditorView, transaction: Transaction, before: BlockContainer, to: number): boolean {
  const tops = rememberBlockTops(view, before);
  if (!dispatchAsOwnStep(view, transaction)) return false;
  const { doc } = view.state;
  const { containerStart, fromIndex } = before;
  const after = { parent: doc.resolve(containerStart).parent, containerStart };
  beforePaint(view, () => {
    if (view.state.doc !== doc) return;
    blockElement(view, after, to)?.scrollIntoView({ block: 'nearest' });
    animateBlockReorder(view, after, tops, { from: fromIndex, to });
  });
  return true;
}

/** The cursor goes along into the copy. */
export function duplicateBlock(view: EditorView, pos: number): boolean {
  const { state } = view;
  const block = topLevelBlockAt(state.doc, pos);
  if (!block) return false;
  const { node, start } = block;
  const end = start + node.nodeSize;
  const transaction = state.tr.insert(end, node);
  carrySelection(state, transaction, { from: start, to: end, by: node.nodeSize });
  keepFolds(transaction, state.doc);
  return dispatchAndShow(view, transaction, end);
}

export function deleteTopLevelBlock(view: EditorView, pos: number): boolean {
  const { doc, schema, tr } = view.state;
  const block = topLevelBlockAt(doc, pos);
  if (!block) return false;
  const { node, start } = block;
  const end = start + node.nodeSize;
  const { paragraph } = noteTypes({ schema });
  if (doc.childCount === 1) tr.replaceWith(start, end, paragraph.create());
  else tr.delete(start, end);
  tr.setSelection(Selection.near(tr.doc.resolve(start)));
  keepFolds(tr, doc);
  return dispatchAndShow(view, tr, start);
}

function dispatchAndShow(view: EditorView, transaction: Transaction, pos: number): boolean {
  if (!dispatchAsOwnStep(view, transaction)) return false;
  beforePaint(view, () => {
    const { doc } = view.state;
    const block = topLevelBlockAt(doc, pos);
    if (block) blockElement(view, noteBlocks(doc), block.index)?.scrollIntoView({ block: 'nearest' });
  });
  return true;
}

/**
 * Undo takes the change back alone, whatever comes before or after it. The transaction itself carries no mark, so that a
 * list is renumbered in the same step.
 */
export function dispatchAsOwnStep(view: EditorView, transaction: Transaction): boolean {
  const before = view.state.doc;
  view.dispatch(closeHistory(view.state.tr));
  view.dispatch(transaction);
  view.dispatch(closeHistory(view.state.tr));
  return view.state.doc !== before;
}

/** Each fold goes on hiding what it hid and nothing more, and the cursor isn't left in one. */
function keepFolds(transaction: Transaction, before: Node): void {
  updateFoldSizes(transaction, foldedRanges(before));
  const { doc, selection } = transaction;
  const index = topLevelBlockAt(doc, selection.from)?.index ?? 0;
  const visible = nearestVisible(doc, index);
  if (visible === index) return;
  transaction.setSelection(Selection.near(doc.resolve(childStart(noteBlocks(doc), visible))));
}

/** Of two that are as near, the lower one. A folded heading itself is visible, so there always is one. */
function nearestVisible(document: Node, index: number): number {
  const hidden = foldedChildIndexes(document);
  if (!hidden.has(index)) return index;
  const visible = [...document.children.keys()].filter((other) => !hidden.has(other));
  return visible.reduce((nearest, other) => (Math.abs(other - index) <= Math.abs(nearest - index) ? other : nearest));
}
