/** Makes text of a line that becomes code, which holds nothing else: links and pictures are there as their Markdown. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { isMark, isNode, noteTypes } from '@/text/note-schema/note-types';
import type { NoteMarkdown } from '../markdown/note-markdown';
import { selectedTextblocks } from './selected-blocks';

/** Makes code of the selected textblocks, from the last one on, so that the places of the others hold. */
export function toCode(state: EditorState, markdown: NoteMarkdown): Transaction {
  const { tr } = state;
  const { code_block: type } = noteTypes(state);
  for (const { position } of selectedTextblocks(state).toReversed()) {
    const $block = tr.doc.resolve(position);
    if (!$block.parent.canReplaceWith($block.index(), $block.index() + 1, type)) continue;
    writeOutForCode(tr, position, markdown);
    tr.setBlockType(position, position + 1, type, ({ attrs }) => attrs);
  }
  return tr;
}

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
