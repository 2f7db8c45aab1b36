/**
 * A note's blocks as a person sees them. A desktop block stands between markers that nobody sees, and what is done to the
 * block is done to them. Where the editor doesn't know a block, its tags and its text are paragraphs that belong together.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isRegionMarker, regionEndOf } from '../product-blocks/markers';

export interface BlockGroup {
  /** In the document. */
  readonly from: number;
  readonly to: number;
  readonly nodes: readonly Node[];
  /** The places of the nodes among the note's. */
  readonly indices: readonly number[];
}

export function blockGroups({ children }: Node): BlockGroup[] {
  const groups: BlockGroup[] = [];
  let from = 0;
  for (let start = 0; start < children.length; start += groups.at(-1)?.nodes.length ?? 1) {
    const nodes = children.slice(start, endOfGroup(children, start));
    const to = nodes.reduce((end, { nodeSize }) => end + nodeSize, from);
    groups.push({ from, to, nodes, indices: nodes.map((_, index) => start + index) });
    from = to;
  }
  return groups;
}

/** What was written below a block before its end marker is a block of its own: the marker goes with the last one. */
function endOfGroup(children: readonly Node[], start: number): number {
  let end = start;
  while (isMarker(children[end])) end += 1;
  const regionEnd = regionEndOf(commentOf(children[end - 1]) ?? '');
  if (regionEnd && beginsWithTag(children[end])) {
    const closing = children.findIndex((child, index) => index > end && commentOf(child) === regionEnd);
    end = Math.max(end, closing - 1);
  }
  end += 1;
  while (isMarker(children[end]) && !regionEndOf(commentOf(children[end]) ?? '')) end += 1;
  return end;
}

export function isMarker(node: Node | undefined): boolean {
  const comment = commentOf(node);
  return comment !== undefined && isRegionMarker(comment);
}

function commentOf(node: Node | undefined): string | undefined {
  return node?.type.name === 'html_comment' ? String(node.attrs['value']) : undefined;
}

function beginsWithTag(node: Node | undefined): boolean {
  return node?.type.name === 'paragraph' && node.firstChild?.type.name === 'html';
}
