/** Where a dragged block lands when it is let go over another one. */
import type { BlockRun } from '../blocks/block-moves';
import type { DrawnBlock, DrawnBlocks } from '../blocks/drawn-blocks';
import type { DropLine } from './drop-line';

/** `insertIndex` is the neighbour before which the block lands, in its container. */
export interface DropTarget extends DropLine {
  readonly insertIndex: number;
}

/** `y` is a height in the window. Null where the hovered run isn't drawn. */
export function dropTargetOver(blocks: DrawnBlocks, moving: BlockRun, hovered: BlockRun, y: number): DropTarget | null {
  const top = blocks.next(hovered.first, 1)?.box;
  const bottom = blocks.next(hovered.last, -1)?.box;
  if (!top || !bottom) return null;
  const isHovered = (block: DrawnBlock | null) =>
    block !== null && hovered.first <= block.index && block.index <= hovered.last;
  // Over a neighbour there is only one way to go: past it.
  const isAbove =
    isHovered(blocks.next(moving.first - 1, -1)) ||
    (!isHovered(blocks.next(moving.last + 1, 1)) && y < (top.top + bottom.bottom) / 2);
  const { left, width } = top;
  return isAbove
    ? { insertIndex: hovered.first, lineY: top.top, left, width }
    : { insertIndex: blocks.indexBehind(hovered.last), lineY: bottom.bottom, left, width };
}
