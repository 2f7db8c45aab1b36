/** The textblocks that a command works on. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorState, Selection } from '@milkdown/kit/prose/state';
import { isTypingArea } from '../markdown/empty-lines';

export interface BlockAt {
  readonly node: Node;
  readonly position: number;
}

/** Each one that the selection covers at least in part, once, in the order of the note; at a caret the one around it. */
export function selectedTextblocks({ doc, selection }: Pick<EditorState, 'doc' | 'selection'>): BlockAt[] {
  const { $from, empty, ranges } = selection;
  if (empty) return $from.parent.isTextblock ? [{ node: $from.parent, position: $from.before() }] : [];

  const blocks: BlockAt[] = [];
  for (const { $from: start, $to: end } of ranges) {
    doc.nodesBetween(start.pos, end.pos, (node, position) => {
      // Touching its edge is not enough.
      const isSelected = position + 1 < end.pos && position + node.nodeSize - 1 > start.pos;
      if (node.isTextblock && (isSelected || node.content.size === 0)) blocks.push({ node, position });
      return !node.isTextblock;
    });
  }
  return blocks.length > 1 && reachesPlaceBelow({ doc, selection }) ? blocks.slice(0, -1) : blocks;
}

/** Whether the empty line at the note's end is selected. Who selects a whole note doesn't mean it: it is there to write on. */
export function reachesPlaceBelow({ doc, selection }: Pick<EditorState, 'doc' | 'selection'>): boolean {
  return isTypingArea(doc.lastChild) && selection.to >= doc.content.size - 1;
}

/** Whether the selection begins in code, where only plain text belongs. */
export function isInCode({ $from }: Selection): boolean {
  return $from.parent.type.spec.code === true;
}
