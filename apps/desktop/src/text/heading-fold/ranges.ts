/**
 * Which blocks a heading covers, and which of them are hidden because it is folded. A fold covers only blocks beside its
 * heading, in the same parent, and ends before the next heading of the same or a higher rank.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transform } from '@milkdown/kit/prose/transform';
import { readRegionMarker, type RegionMarker } from '@/domain/phone-markers';
import type { TextRange } from '@/domain/text-ranges';
import { attributesOf, isNode, setAttributes } from '../note-schema/note-types';

export interface FoldRange {
  /** Position of the folded heading. */
  readonly pos: number;
  /** Right behind the heading, where the hidden blocks begin. */
  readonly from: number;
  /** Behind the last hidden block. */
  readonly to: number;
}

export function isCollapsedHeading(node: Node | null | undefined): boolean {
  return isNode(node, 'heading') && node.attrs.collapsed === true;
}

/** How many blocks the fold covers at most; null when it runs to the end of its section. */
export function headingFoldSize(heading: Node): number | null {
  const { foldSize: size } = attributesOf(heading, 'heading');
  return typeof size === 'number' && Number.isInteger(size) && size >= 0 ? size : null;
}

/** The index behind the last block of the section that begins with the heading at `index`. */
export function foldedSectionEnd(
  parent: Node,
  index: number,
  foldSize: number | null = headingFoldSize(parent.child(index)),
): number {
  const level = Number(attributesOf(parent.child(index), 'heading').level);
  let left = foldSize ?? Infinity;
  let end = index + 1;
  for (; end < parent.childCount && !isHeadingUpTo(level, parent.child(end)); end += 1) {
    const marker = regionMarkerOf(parent.child(end));
    if (left === 0 && marker?.side !== 'end') break;
    if (!marker) left -= 1;
  }
  while (regionMarkerOf(parent.child(end - 1))?.side === 'start') end -= 1;
  return end;
}

/** The size of a fold that covers these blocks. */
export function foldSizeOf(blocks: readonly Node[]): number {
  return blocks.filter((block) => !regionMarkerOf(block)).length;
}

/**
 * On the phone a desktop block stands between two markers. So that a fold hides the same blocks everywhere, its size
 * doesn't count them, and its end never parts a block from its markers.
 */
export function regionMarkerOf(node: Node | undefined): RegionMarker | null {
  return isNode(node, 'html_comment') ? readRegionMarker(String(node.attrs.value)) : null;
}

function isHeadingUpTo(level: number, node: Node): boolean {
  return isNode(node, 'heading') && Number(node.attrs.level) <= level;
}

/** The indexes of the children that folded headings among them hide. */
export function foldedChildIndexes(parent: Node): Set<number> {
  const hidden = new Set<number>();
  parent.forEach((child, _, index) => {
    if (!isCollapsedHeading(child)) return;
    const end = foldedSectionEnd(parent, index);
    for (let covered = index + 1; covered < end; covered += 1) hidden.add(covered);
  });
  return hidden;
}

const foldable = new WeakMap<Node, boolean>();

/** Whether a heading or a running recording stands in the node. Walks over long notes pass by all others. */
export function holdsFoldable(node: Node): boolean {
  if (node.isTextblock || node.isLeaf) return false;
  const isMeant = (child: Node) => isNode(child, 'heading') || isLiveCaptureBlock(child) || holdsFoldable(child);
  const holds = foldable.get(node) ?? node.children.some(isMeant);
  foldable.set(node, holds);
  return holds;
}

/** Every fold of the document, at every depth, in the order of the headings. */
export function foldedRanges(document: Node): FoldRange[] {
  const ranges: FoldRange[] = [];
  document.descendants((node, pos, parent, index) => {
    if (parent && isCollapsedHeading(node)) ranges.push(foldRangeOf(parent, index, pos));
    return holdsFoldable(node);
  });
  return ranges;
}

export function foldRangeAt(document: Node, pos: number): FoldRange | null {
  if (!isCollapsedHeading(nodeAt(document, pos))) return null;
  const place = document.resolve(pos);
  return foldRangeOf(place.parent, place.index(), pos);
}

function foldRangeOf(parent: Node, index: number, pos: number): FoldRange {
  const from = pos + parent.child(index).nodeSize;
  const covered = parent.children.slice(index + 1, foldedSectionEnd(parent, index));
  return { pos, from, to: covered.reduce((end, block) => end + block.nodeSize, from) };
}

function nodeAt(document: Node, pos: number): Node | null {
  return pos >= 0 && pos < document.content.size ? document.nodeAt(pos) : null;
}

/** Opens the folded heading at this position; where there is none, nothing happens. */
export function unfoldHeadingAt(transform: Transform, pos: number): void {
  if (!isCollapsedHeading(nodeAt(transform.doc, pos))) return;
  setAttributes(transform, pos, 'heading', { collapsed: false, foldSize: null });
}

/** Opens every fold that hides something of these ranges, and tells whether there was one. */
export function unfoldOverlapping(transform: Transform, ranges: readonly TextRange[]): boolean {
  if (ranges.length === 0) return false;
  const folds = foldedRanges(transform.doc).filter((fold) => ranges.some((range) => foldMeets(fold, range)));
  for (const { pos } of folds) unfoldHeadingAt(transform, pos);
  return folds.length > 0;
}

function foldMeets(fold: FoldRange, { from, to }: TextRange): boolean {
  if (from === to) return fold.from < from && from < fold.to;
  return from < fold.to && fold.from < to;
}

/** A place in the fold, or a stretch that lies in it whole. */
export function foldHolds(fold: FoldRange, { from, to }: TextRange): boolean {
  return from === to ? foldMeets(fold, { from, to }) : fold.from <= from && to <= fold.to;
}

/** The blocks that show a running recording or its processing. */
export function isLiveCaptureBlock(node: Node | null | undefined): boolean {
  return isNode(node, 'processing_block') || isNode(node, 'meeting_recording_block');
}

/** True for such a block and for one that holds any: neither may ever be hidden. */
export function holdsLiveCaptureBlock(node: Node): boolean {
  if (isLiveCaptureBlock(node)) return true;
  return !node.isTextblock && node.children.some(holdsLiveCaptureBlock);
}

export function foldHoldsLiveCapture(document: Node, { from, to }: FoldRange): boolean {
  let isFound = false;
  document.nodesBetween(from, to, (node) => {
    isFound ||= isLiveCaptureBlock(node);
    return !isFound && !node.isTextblock;
  });
  return isFound;
}
