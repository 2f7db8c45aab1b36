/** Where a block may stand near a place in a note. No text is parted for it, so the note reads the same with and without it. */
import type { Node, NodeType, ResolvedPos } from '@milkdown/kit/prose/model';
import { clamp } from '@/domain/numbers';

/** At the place itself, or beside what is around it: above a text that begins there, below any other. */
export function placeForBlock(doc: Node, position: number, type: NodeType): number {
  const $place = doc.resolve(clamp(position, 0, doc.content.size));
  let place = $place.pos;
  if (takes($place, type)) return place;
  for (let { depth } = $place; depth > 0; depth -= 1) {
    const sides = [$place.before(depth), $place.after(depth)];
    if (place !== $place.start(depth)) sides.reverse();
    const free = sides.find((side) => takes(doc.resolve(side), type));
    if (free !== undefined) return free;
    place = sides[0] ?? place;
  }
  return place;
}

function takes($place: ResolvedPos, type: NodeType): boolean {
  const { parent } = $place;
  return !parent.inlineContent && parent.canReplaceWith($place.index(), $place.index(), type);
}
