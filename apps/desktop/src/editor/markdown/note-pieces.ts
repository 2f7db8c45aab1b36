/**
 * Cuts a long note's text into pieces, and joins what was read from them. The document is then the one that the whole text
 * gives, also where a transcript or a list was cut.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { isList } from '@/text/note-schema/note-types';
import { cutLists } from './cut-lists';
import { cutMarkdown } from './cut-markdown';
import { cutTranscripts } from './cut-transcripts';
import { continuesBlock, ownTextOf } from './own-text';
import type { ReadPiece } from './source-record';

/** Each piece but the last has at least `minChars` characters. */
export function cutNote(markdown: string, minChars: number): string[] {
  return cutMarkdown(markdown, minChars).flatMap((piece) => {
    const parts = cutTranscripts(piece, minChars);
    return parts.length > 1 ? parts : cutLists(piece, minChars);
  });
}

export function readPiece(parse: (markdown: string) => Node, piece: string): ReadPiece {
  const isBelowBlank = /^[ \t]*\r?\n/.test(ownTextOf(piece));
  try {
    return { blocks: parse(piece).children, isContinued: continuesBlock(piece), isBelowBlank };
  } catch (cause) {
    throw new Error('progressive open: a piece of the note could not be read', { cause });
  }
}

/** Adds pieces at the end of the document. */
export function appendPieces(tr: Transaction, pieces: readonly ReadPiece[]): void {
  for (const { blocks, isContinued, isBelowBlank } of pieces) {
    const [end, open, rest] = [tr.doc.content.size, tr.doc.lastChild, blocks[0]];
    if (!isContinued || !open || !rest) {
      tr.insert(end, blocks);
      continue;
    }
    tr.insert(end, blocks.slice(1)).insert(end - 1, rest.content);
    // One blank line between its items makes the whole list loose.
    const spread = isBelowBlank || rest.attrs['spread'] === true;
    if (isList(open) && spread && !open.attrs['spread']) tr.setNodeAttribute(end - open.nodeSize, 'spread', true);
  }
}
