/**
 * Whether a note needs an empty paragraph behind its last block, so that there is a place to write on. The editor keeps
 * one there by itself; the serializer asks, because only an empty line that the person made belongs to the text.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { foldedSectionEnd, isCollapsedHeading, isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { isTypingArea } from './empty-lines';

const CLOSING_BLOCKS: ReadonlySet<string> = new Set<KnownNodeName>([
  'transcription_block',
  'image',
  'table',
  'code_block',
  'blockquote',
  'bullet_list',
  'ordered_list',
  'hr',
  'callout_block',
  'toggle_block',
  'attachment_block',
  'html_comment',
]);

/** Whether a note needs an empty line at its end. `isEndHidden` spares a walk over all blocks. */
export function needsTrailingParagraph(document: Node, isEndHidden = foldHidesDocumentEnd(document)): boolean {
  const last = document.lastChild;
  if (!last) return false;
  if (isEndHidden) return true;
  return !isTypingArea(last) && takesNoTextBeside(last);
}

/** Whether no text can be written at the edge of this block without becoming a part of it. */
export function takesNoTextBeside(block: Node): boolean {
  return CLOSING_BLOCKS.has(block.type.name) || isLiveCaptureBlock(block) || holdsOnlyImages(block);
}

/** Whether the note ends in an empty paragraph only because the block before it takes no text at its end. */
export function endsInKeptParagraph(document: Node): boolean {
  const last = document.lastChild;
  if (!last || !isTypingArea(last)) return false;
  return needsTrailingParagraph(document.cut(0, document.content.size - last.nodeSize));
}

/** Whether the note's last block lies under a heading that is folded. */
export function foldHidesDocumentEnd(document: Node): boolean {
  let lowestLevel = Number.POSITIVE_INFINITY;
  for (let index = document.childCount - 2; index >= 0 && lowestLevel > 1; index -= 1) {
    const block = document.child(index);
    if (!isNode(block, 'heading') || Number(block.attrs.level) >= lowestLevel) continue;
    lowestLevel = Number(block.attrs.level);
    if (isCollapsedHeading(block) && foldedSectionEnd(document, index) === document.childCount) return true;
  }
  return false;
}

function holdsOnlyImages(block: Node): boolean {
  if (!isNode(block, 'paragraph')) return false;
  const images = block.children.filter((child) => isNode(child, 'image'));
  const blanks = block.children.filter((child) => child.isText && child.text?.trim() === '');
  return images.length > 0 && images.length + blanks.length === block.childCount;
}
