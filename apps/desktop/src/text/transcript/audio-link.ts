/** The link to its recording that a transcript may have below it, as a paragraph that says "Audio" and nothing else. */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';
import { isMark, isNode } from '@/text/note-schema/note-types';
import { isAudioUrl } from './meeting-audio';

/** Finds that paragraph behind the node at a position. It is moved and deleted together with the transcript. */
export function findAudioLinkParagraph(document: Node, position: number): TextRange | null {
  const from = position + (document.nodeAt(position)?.nodeSize ?? 0);
  const paragraph = document.resolve(from).nodeAfter;
  const link = isNode(paragraph, 'paragraph') && paragraph.childCount === 1 ? paragraph.firstChild : null;
  const isAudioLink =
    link?.text?.trim() === 'Audio' && link.marks.some((mark) => isMark(mark, 'link') && isAudioUrl(mark.attrs.href));
  return paragraph && isAudioLink ? { from, to: from + paragraph.nodeSize } : null;
}
