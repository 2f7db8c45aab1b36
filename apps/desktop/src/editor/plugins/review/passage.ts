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
