/** The blocks by whose number the assistant speaks about a note: "after block 7". */
import { assignImagesToTextBlocks } from '@/domain/markdown-blocks/assign-images';
import { extractMarkdownImages } from '../images/markdown-images';

interface NoteBlockRange {
  readonly start: number;
  readonly end: number;
}

export function findNoteBlockRanges(markdown: string): NoteBlockRange[] {
  const images = extractMarkdownImages(markdown).map(({ start, order, markdown: { length } }) => {
    return { start, length, order, promptRef: '' };
  });
  return assignImagesToTextBlocks(markdown, images).map(({ start, end }) => ({ start, end }));
}
