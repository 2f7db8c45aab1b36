/** The note's text as the app checks it: block by block, one character for each position, so that both name the same places. */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';
import { wordsBetween } from '@/editor/document/words-in-place';

export interface CheckedBlock {
  /** Where the text begins in the document. */
  readonly pos: number;
  readonly text: string;
}

/** Code isn't checked. Collecting ends with the block that reaches `most` characters. */
export function checkedBlocks(doc: Node, { from, to }: TextRange, most: number): CheckedBlock[] {
  const blocks: CheckedBlock[] = [];
  let length = 0;
  doc.nodesBetween(from, to, (node, position) => {
    if (length > most || node.type.spec.code) return false;
    if (!node.isTextblock) return true;
    const start = position + 1;
    const pos = Math.max(from, start);
    const text = wordsBetween(doc, { from: pos, to: Math.min(to, start + node.content.size) });
    if (text.trim() !== '') blocks.push({ pos, text });
    length += text.length;
    return false;
  });
  return blocks;
}
