/** Keeps the sizes of folds true when blocks come, go or are pasted: what was visible stays so, and so does the rest. */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import type { Mappable, Transform } from '@milkdown/kit/prose/transform';
import { setAttributes } from '../note-schema/note-types';
import { type FoldRange, foldedSectionEnd, foldSizeOf, headingFoldSize, isCollapsedHeading } from './ranges';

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

/** Gives the folds those sizes in the changed document, and tells them. The mapping leads there from the folds' own one. */
export function updateFoldSizes(
  transform: Transform,
  oldFolds: readonly FoldRange[],
  mapping: Mappable = transform.mapping,
): Map<number, number> {
  const sizes = remapFoldSizes(oldFolds, mapping, transform.doc);
  for (const [pos, size] of sizes) {
    const heading = transform.doc.nodeAt(pos);
    if (heading && headingFoldSize(heading) !== size) setAttributes(transform, pos, 'heading', { foldSize: size });
  }
  return sizes;
}

/** Counts the blocks from `first`, which begins at `pos`, that begin before `end` and belong to the heading above. */
function blocksUntil(end: number, parent: Node, first: number, pos: number): number {
  const sectionEnd = foldedSectionEnd(parent, first - 1, null);
  let index = first;
  for (let start = pos; index < sectionEnd && start < end; index += 1) start += parent.child(index).nodeSize;
  return foldSizeOf(parent.children.slice(first, index));
}

/** Fixes the fold of the heading at this position to the blocks that it covers now: one that is added below stays out. */
export function syncFoldSize(transform: Transform, pos: number): void {
  const place = transform.doc.resolve(pos);
  const { parent } = place;
  const index = place.index();
  const size = foldSizeOf(parent.children.slice(index + 1, foldedSectionEnd(parent, index)));
  if (size !== headingFoldSize(parent.child(index))) setAttributes(transform, pos, 'heading', { foldSize: size });
}

/** For pasting: a folded heading must not hide blocks of the note that it is pasted into. */
export function clampSliceFoldSizes(slice: Slice): Slice {
  const content = clampFoldSizes(slice.content);
  return content === slice.content ? slice : new Slice(content, slice.openStart, slice.openEnd);
}

function clampFoldSizes(siblings: Fragment): Fragment {
  const clamped = siblings.content.map((node, index) => {
    if (isCollapsedHeading(node)) return clampFoldSize(node, siblings.content.slice(index + 1));
    const content = node.isTextblock ? node.content : clampFoldSizes(node.content);
    return content === node.content ? node : node.copy(content);
  });
  return clamped.every((node, index) => node === siblings.child(index)) ? siblings : Fragment.from(clamped);
}

function clampFoldSize(heading: Node, below: readonly Node[]): Node {
  const [size, largest] = [headingFoldSize(heading), foldSizeOf(below)];
  if (size !== null && size <= largest) return heading;
  return heading.type.create({ ...heading.attrs, foldSize: largest }, heading.content, heading.marks);
}
