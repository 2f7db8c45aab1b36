/** Makes text of a line that becomes code, which holds nothing else: links and pictures are there as their Markdown. */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { isMark, isNode } from '@/text/note-schema/note-types';
import type { NoteMarkdown } from '../markdown/note-markdown';

/** `position` is the textblock's. Line breaks stay: the framework makes lines of them by itself. */
export function writeOutForCode(tr: Transaction, position: number, markdown: NoteMarkdown): void {
  const block = tr.doc.nodeAt(position);
  const ranges = block ? rangesToWriteOut(block, position + 1) : [];
  for (const { from, to } of ranges.toReversed()) tr.insertText(markdown.writeRange(tr.doc, from, to), from, to);
}

function rangesToWriteOut(block: Node, start: number): TextRange[] {
  const ranges: TextRange[] = [];
  let lastLink: unknown = null;
  block.forEach((node, offset) => {
    const from = start + offset;
    const to = from + node.nodeSize;
    const link = node.marks.find((mark) => isMark(mark, 'link'));
    const last = ranges.at(-1);
    if (link && link === lastLink && last) ranges.splice(-1, 1, { from: last.from, to });
    else if (link || !(node.isText || isNode(node, 'hardbreak'))) ranges.push({ from, to });
    lastLink = link;
  });
  return ranges;
}
