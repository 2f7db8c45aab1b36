/**
 * Puts pictures into the note where somebody pointed: each as a line of its own, in an empty line if there is one, and never
 * in the midst of a text. In a list they stay in the item.
 */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { clamp } from '@/domain/numbers';
import { noteTypes } from '@/text/note-schema/note-types';
import { depthAround } from '../../document/depth-around';
import { isFoldedToggle } from '../../schema/toggle-block';

/** Blocks among the nodes come in as they are, such as the words below a picture. */
export function insertBlockNodes(tr: Transaction, position: number, nodes: readonly Node[]): Transaction {
  const { paragraph } = noteTypes(tr.doc.type);
  const place = visiblePlace(tr.doc.resolve(clamp(position, 0, tr.doc.content.size)));
  const [first] = nodes;
  const lines = nodes.map((node) => (node.isInline ? paragraph.create(null, node) : node));
  const line = first && emptyLineFor(first, place);
  if (first && line != null) return tr.insert(line + 2, lines.slice(1)).insert(line + 1, first);

  let { depth } = place;
  const takesLine = () => {
    const index = place.indexAfter(depth);
    return place.node(depth).canReplaceWith(index, index, paragraph);
  };
  while (depth > 0 && !takesLine()) depth -= 1;
  return tr.insert(depth === place.depth ? place.pos : place.after(depth + 1), lines);
}

/** The place itself, or the one behind a closed toggle that would hide it. */
function visiblePlace(place: ResolvedPos): ResolvedPos {
  const toggle = depthAround(place, isFoldedToggle);
  return toggle > 0 ? place.doc.resolve(place.after(toggle)) : place;
}

/** Where the empty line begins that the place lies in, or right before. Null where there is none that takes the node. */
function emptyLineFor(node: Node, place: ResolvedPos): number | null {
  const { parent, nodeAfter } = place;
  const line = parent.isTextblock ? parent : nodeAfter;
  const isMeant = line?.isTextblock && line.content.size === 0 && line.canReplaceWith(0, 0, node.type);
  if (!isMeant) return null;
  return line === parent ? place.before() : place.pos;
}
