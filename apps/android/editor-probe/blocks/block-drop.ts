/** Where a block would land if the finger that drags it were lifted now. */
import type { Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { noteBlocks, type TopLevelBlock } from '@/editor/blocks/block-moves';
import { drawnBlocks } from '@/editor/blocks/drawn-blocks';
import type { DropLine } from '@/editor/drag/drop-line';
import { dropTargetOver } from '@/editor/drag/drop-target';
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

  const line = dropTargetOver(blocks, moving, group, y);
  const transaction = line && moveBlockToIndex(state, index, line.insertIndex);
  return transaction && { transaction, line };
}
