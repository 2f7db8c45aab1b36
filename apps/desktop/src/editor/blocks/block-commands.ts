/**
 * What a person does with a whole block: move, duplicate, delete. Each is one step to undo, answers whether it was done, and
 * leaves hidden under folded headings what was hidden.
 */
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { applyAsOwnStep } from '../document/changes';
import { copyRun, deleteRun, keepFolds } from './block-copies';
import { animateBlockReorder, beforePaint, rememberBlockTops } from './block-motion';
import {
  type BlockContainer,
  blockContainerAt,
  carrySelection,
  type MoveDirection,
  moveBlockTransaction,
  moveByOneTransaction,
  noteBlocks,
  runOf,
  topLevelBlockAt,
} from './block-moves';
import { blockElement } from './drawn-blocks';

export function moveBlockByOne(view: EditorView, pos: number, direction: MoveDirection): boolean {
  const { doc } = view.state;
  const block = topLevelBlockAt(doc, pos);
  const transaction = moveByOneTransaction(view.state, pos, direction);
  if (!block || !transaction) return false;
  // The container is asked for at `block.start`, not at `pos`: that place lies outside the block,
  // so the answer is the note even when `pos` is inside a list item.
  return moveInSight(view, transaction, blockContainerAt(doc, block.start), block.index + direction);
}

/** `insertIndex` is the neighbour before which the block lands, counted before the move. */
export function moveBlockTo(view: EditorView, pos: number, insertIndex: number): boolean {
  const move = moveBlockTransaction(view.state, pos, insertIndex);
  if (!move) return false;
  const { transaction, at } = move;
  // The index is read from the changed document, because `insertIndex` still counts the moved
  // block: the first of four blocks, put before index 3, ends up at 2.
  return moveInSight(view, transaction, blockContainerAt(view.state.doc, pos), transaction.doc.resolve(at).index());
}

/**
 * `before` describes the container before the move, while `to` is the block's index after it.
 */
function moveInSight(view: EditorView, transaction: Transaction, before: BlockContainer, to: number): boolean {
  // The old places can only be measured before the transaction is applied.
  const tops = rememberBlockTops(view, before);
  if (!applyAsOwnStep(view, () => transaction)) return false;
  const { doc } = view.state;
  const { containerStart, fromIndex } = before;
  // A move only reorders the container's children, so its start still holds, but its node has to
  // be fetched anew.
  const after = { parent: doc.resolve(containerStart).parent, containerStart };
  beforePaint(view, () => {
    // The indexes fit only this document; after a further change nothing is scrolled or animated.
    if (view.state.doc !== doc) return;
    // Scrolling comes first, because the slides are measured from where the blocks stand in the
    // window.
    blockElement(view, after, to)?.scrollIntoView({ block: 'nearest' });
    animateBlockReorder(view, after, tops, { from: fromIndex, to });
  });
  return true;
}

/** The cursor goes along into the copy. */
export function duplicateBlock(view: EditorView, pos: number): boolean {
  const { state } = view;
  const block = topLevelBlockAt(state.doc, pos);
  const copy = block && copyRun(state, runOf(block.index));
  if (!copy) return false;
  const { transaction, at } = copy;
  // This changes the transaction itself and must precede `keepFolds`, which moves the cursor if it
  // stands in a hidden block.
  carrySelection(state, transaction, { from: block.start, to: at, by: at - block.start });
  return dispatchAndShow(view, keepFolds(transaction, state.doc), at);
}

export function deleteTopLevelBlock(view: EditorView, pos: number): boolean {
  const block = topLevelBlockAt(view.state.doc, pos);
  if (!block) return false;
  const transaction = deleteRun(view.state, runOf(block.index));
  // Where the deleted block began, the next one begins now; behind the last, the lookup falls back
  // to the block above.
  return transaction !== null && dispatchAndShow(view, transaction, block.start);
}

function dispatchAndShow(view: EditorView, transaction: Transaction, pos: number): boolean {
  if (!applyAsOwnStep(view, () => transaction)) return false;
  // The block is looked up in whatever document is current by then, so a change in between needs
  // no check.
  beforePaint(view, () => {
    const { doc } = view.state;
    const block = topLevelBlockAt(doc, pos);
    if (block) blockElement(view, noteBlocks(doc), block.index)?.scrollIntoView({ block: 'nearest' });
  });
  return true;
}
