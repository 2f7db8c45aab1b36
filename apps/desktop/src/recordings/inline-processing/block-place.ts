/**
 * The place of a block that is no part of the note's text, such as that of a process or of a meeting. No text is parted for it, so the
 * note reads the same with and without it.
 */
import type { Node, NodeType, ResolvedPos } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import { PROCESSING_ANCHOR_MUTATION_META, TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import { startWithPlaceAbove } from '@/text/transcript/insert-block';

export interface BlockPlace {
  readonly pos: number;
  readonly size: number;
}

/**
 * Takes out the block of the process or the meeting with this id, and with it the empty line above that was there to write on. The note
 * may refuse.
 */
export function removeBlockAt({ state, dispatch }: EditorView, { pos, size }: BlockPlace, id: string): void {
  const removed = state.tr.delete(startWithPlaceAbove(state.tr, pos), pos + size).setMeta('addToHistory', false);
  dispatch(removed.setMeta(TRANSIENT_ANCHOR_META, id).setMeta(PROCESSING_ANCHOR_MUTATION_META, id));
}

/** The nearest place that can hold such a block: above a text that begins there, below any other. */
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
