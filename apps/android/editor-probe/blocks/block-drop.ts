/** Where a block would land if the finger that drags it were lifted now. */
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { noteBlocks, type TopLevelBlock } from '@/editor/blocks/block-moves';
import { drawnBlocks } from '@/editor/blocks/drawn-blocks';
import type { DropLine } from '@/editor/drag/drop-line';
import { groupWithBlock, moveBlockToIndex } from './move-group';

export interface BlockDrop {
  readonly line: DropLine;
  readonly transaction: Transaction;
}

/** `y` is a height in the window. Null where the block can't go, or is already. */
export function blockDropAt(view: EditorView, { index }: TopLevelBlock, y: number): BlockDrop | null {
  const { state } = view;
  const { groups, moving } = groupWithBlock(state.doc, index);
  const blocks = drawnBlocks(view, noteBlocks(state.doc));
  const hovered = blocks.firstBelow(y) ?? blocks.next(state.doc.childCount - 1, -1);
  const group = hovered && groups.find(({ last }) => last >= hovered.index);
  if (!group || group === moving) return null;

  const { top, left, width } = blocks.next(group.first, 1)?.box ?? hovered.box;
  const { bottom } = blocks.next(group.last, -1)?.box ?? hovered.box;
  const isAbove = group.first < moving.first;
  const neighbour = isAbove ? blocks.next(moving.first - 1, -1) : blocks.next(moving.last + 1, 1);
  const isNeighbour = neighbour && group.first <= neighbour.index && neighbour.index <= group.last;
  // Over a neighbour there is only one way to go: past it.
  const isBefore = isNeighbour ? isAbove : y < (top + bottom) / 2;

  const transaction = moveBlockToIndex(state, index, isBefore ? group.first : blocks.indexBehind(group.last));
  return transaction && { transaction, line: { lineY: isBefore ? top : bottom, left, width } };
}
