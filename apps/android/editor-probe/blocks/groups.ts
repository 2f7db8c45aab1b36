/**
 * A note's blocks as a person sees them. A desktop block stands between markers that nobody sees, and what is done to the
 * block is done to them. Where the editor doesn't know a block, its tags and its text are paragraphs that belong together.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isNode } from '@/text/note-schema/note-types';
import { isRegionMarker, regionEndOf } from '../product-blocks/markers';

export interface BlockGroup {
  /** In the document. */
  readonly from: number;
  readonly to: number;
  readonly nodes: readonly Node[];
  /** The places of the first and the last node among the note's. */
  readonly first: number;
  readonly last: number;
}

export function blockGroups({ children }: Node): BlockGroup[] {
  const groups: BlockGroup[] = [];
  let [first, from] = [0, 0];
  while (first < children.length) {
    const nodes = children.slice(first, endOfGroup(children, first));
    const to = nodes.reduce((end, { nodeSize }) => end + nodeSize, from);
    const last = first + nodes.length - 1;
    groups.push({ from, to, nodes, first, last });
    [first, from] = [last + 1, to];
  }
  return groups;
}

/** What was written below a block before its end marker is a block of its own: the marker goes with the last one. */
function endOfGroup(children: readonly Node[], start: number): number {
  let end = start;
  while (isMarker(children[end])) end += 1;
  if (beginsWithTag(children[end])) {
    const marker = regionEndOf(commentOf(children[end - 1]));
    const closing = marker ? children.findIndex((child, index) => index > end && commentOf(child) === marker) : -1;
    end = Math.max(end, closing - 1);
  }
  end += 1;
  while (isMarker(children[end]) && !regionEndOf(commentOf(children[end]))) end += 1;
  return end;
}

export function isMarker(node: Node | undefined): boolean {
  return isRegionMarker(commentOf(node));
}

function commentOf(node: Node | undefined): string {
  return isNode(node, 'html_comment') ? String(node.attrs.value) : '';
}

function beginsWithTag(node: Node | undefined): boolean {
  return isNode(node, 'paragraph') && isNode(node.firstChild, 'html');
}
