/**
 * A note's blocks as a person sees them. A desktop block stands between markers that nobody sees, and what is done to the
 * block is done to them. Where the editor doesn't know a block, its tags and its text are paragraphs that belong together.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { regionMarkerOf } from '@/text/heading-fold/ranges';
import { isNode } from '@/text/note-schema/note-types';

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

/** The index behind the group at `start`. Of several blocks between two markers, the last one takes the end marker. */
function endOfGroup(children: readonly Node[], start: number): number {
  let end = start;
  while (regionMarkerOf(children[end])) end += 1;
  if (beginsWithTag(children[end])) {
    const opening = regionMarkerOf(children[end - 1]);
    const closing = opening?.side === 'start' ? indexOfEnd(children, opening.id, end) : -1;
    end = Math.max(end, closing - 1);
  }
  end += 1;
  while (regionMarkerOf(children[end])?.side === 'end') end += 1;
  return end;
}

/** A block that was copied stands in the note twice, with the same markers. */
function indexOfEnd(children: readonly Node[], id: string, from: number): number {
  return children.findIndex((child, index) => {
    const marker = index > from ? regionMarkerOf(child) : null;
    return marker?.side === 'end' && marker.id === id;
  });
}

function beginsWithTag(node: Node | undefined): boolean {
  return isNode(node, 'paragraph') && isNode(node.firstChild, 'html');
}
