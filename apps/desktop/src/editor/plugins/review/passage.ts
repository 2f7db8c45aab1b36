/** The passage of the note that a proposed change concerns. */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';

/** Null for a range that doesn't lie in the document. */
export function textOfPassage(document: Node, { from, to }: TextRange): string | null {
  return isInside(document, { from, to }) ? document.textBetween(from, to, '\n') : null;
}

export function isInside(document: Node, { from, to }: TextRange): boolean {
  return from >= 0 && from <= to && to <= document.content.size;
}

/** The blocks of the old document that aren't in the new one: what stands before and behind them can't have changed. */
export function editedBlocks(before: Node, doc: Node): TextRange {
  const shorter = Math.min(before.childCount, doc.childCount);
  let [index, from] = [0, 0];
  while (index < shorter && before.child(index) === doc.child(index)) from += before.child(index++).nodeSize;
  let [behind, to] = [0, before.content.size];
  while (behind < shorter - index) {
    const last = before.child(before.childCount - 1 - behind);
    if (last !== doc.child(doc.childCount - 1 - behind)) break;
    to -= last.nodeSize;
    behind += 1;
  }
  return { from, to };
}
