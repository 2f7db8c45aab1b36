/** Keeps the sizes of folds true when blocks come, go or are pasted: what was visible stays so, and so does the rest. */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import type { Mappable } from '@milkdown/kit/prose/transform';
import { type FoldRange, foldedSectionEnd, headingFoldSize, isCollapsedHeading } from './ranges';

/**
 * The new sizes of folds after a change, by the new position of their heading. Blocks that came inside a fold belong to
 * it, blocks behind it don't. A fold is missing when its heading was deleted or joined with another block.
 */
export function remapFoldSizes(oldFolds: readonly FoldRange[], mapping: Mappable, document: Node): Map<number, number> {
  const sizes = new Map<number, number>();
  for (const fold of oldFolds) {
    const start = mapping.mapResult(fold.from, -1);
    const place = document.resolve(start.pos);
    const heading = place.nodeBefore;
    if (start.deletedBefore || !heading || !isCollapsedHeading(heading)) continue;
    sizes.set(
      start.pos - heading.nodeSize,
      blocksUntil(mapping.map(fold.to, -1), place.parent, place.index(), start.pos),
    );
  }
  return sizes;
}

/** Counts the blocks from `first`, which begins at `pos`, that begin before `end` and belong to the heading above. */
function blocksUntil(end: number, parent: Node, first: number, pos: number): number {
  const sectionEnd = foldedSectionEnd(parent, first - 1, null);
  let index = first;
  for (let start = pos; index < sectionEnd && start < end; index += 1) start += parent.child(index).nodeSize;
  return index - first;
}

/** For pasting: a folded heading must not hide blocks of the note that it is pasted into. */
export function clampSliceFoldSizes(slice: Slice): Slice {
  const content = clampFoldSizes(slice.content);
  return content === slice.content ? slice : new Slice(content, slice.openStart, slice.openEnd);
}

function clampFoldSizes(siblings: Fragment): Fragment {
  const clamped = siblings.content.map((node, index) => clampFoldSize(node, siblings.childCount - index - 1));
  return clamped.every((node, index) => node === siblings.child(index)) ? siblings : Fragment.from(clamped);
}

function clampFoldSize(node: Node, blocksBelow: number): Node {
  if (isCollapsedHeading(node)) {
    const size = headingFoldSize(node);
    if (size !== null && size <= blocksBelow) return node;
    return node.type.create({ ...node.attrs, foldSize: blocksBelow }, node.content, node.marks);
  }
  const content = node.isTextblock ? node.content : clampFoldSizes(node.content);
  return content === node.content ? node : node.copy(content);
}
