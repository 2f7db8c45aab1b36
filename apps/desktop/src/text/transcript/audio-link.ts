/** The link to its recording that a transcript may have below it, as a paragraph that says "Audio" and nothing else. */
import type { Node } from '@milkdown/kit/prose/model';
import type { TextRange } from '@/domain/text-ranges';
import { isMark, isNode } from '@/text/note-schema/note-types';
import { isAudioUrl } from './meeting-audio';

/**
 * Finds that paragraph behind the node at a position. It is moved and deleted together with the transcript. The phone's
 * comments around a transcript stand between the two.
 */
export function findAudioLinkParagraph(document: Node, position: number): TextRange | null {
  let from = position + (document.nodeAt(position)?.nodeSize ?? 0);
  let next = document.resolve(from).nodeAfter;
  while (isNode(next, 'html_comment')) {
    from += next.nodeSize;
    next = document.resolve(from).nodeAfter;
  }
  const link = isNode(next, 'paragraph') && next.childCount === 1 ? next.firstChild : null;
  const isAudioLink =
    link?.text?.trim() === 'Audio' && link.marks.some((mark) => isMark(mark, 'link') && isAudioUrl(mark.attrs.href));
  return next && isAudioLink ? { from, to: from + next.nodeSize } : null;
}
