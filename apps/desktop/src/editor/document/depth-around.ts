/** How deep the innermost node around a place stands that is one of those asked for. 0 where there is none. */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';

export function depthAround(place: ResolvedPos, isMeant: (node: Node) => boolean): number {
  let { depth } = place;
  while (depth > 0 && !isMeant(place.node(depth))) depth -= 1;
  return depth;
}
