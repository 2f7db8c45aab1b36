/** The tables that a change touches. The others cost nothing. */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';
import { isNode } from '@/text/note-schema/note-types';
import { clampRange } from '../../document/changed-ranges';
import type { BlockAt } from '../../document/selected-blocks';

/** A change that stands right beside a table touches it, too. */
export function tablesInRanges(doc: Node, ranges: readonly TextRange[]): BlockAt[] {
  const tables = new Map<number, Node>();
  for (const range of ranges) {
    const { from, to } = clampRange(doc, range.from - 1, range.to + 1);
    doc.nodesBetween(from, to, (node, position) => {
      if (isNode(node, 'table')) tables.set(position, node);
      return !isNode(node, 'table') && !node.isTextblock;
    });
  }
  return Array.from(tables, ([position, node]) => ({ node, position }));
}
