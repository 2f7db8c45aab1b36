/**
 * Cuts a long note's text into pieces, and joins what was read from them. The document is then the one that the whole text
 * gives, also where a transcript or a list was cut.
 */
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { ReplaceStep } from '@milkdown/kit/prose/transform';
import { isList, isNode } from '@/text/note-schema/note-types';
import { cutInside } from './cut-inside';
import { cutLists } from './cut-lists';
import { cutMarkdown } from './cut-markdown';
import { cutTranscripts } from './cut-transcripts';
import { ownTextOf, restLevels, STAND_IN } from './own-text';
import { type ReadPiece, rememberParts } from '../source-record';

/** Each piece but the last has at least `minChars` characters. */
export function cutNote(markdown: string, minChars: number): string[] {
  return cutMarkdown(markdown, minChars).flatMap((piece) => {
    for (const cut of [cutTranscripts, cutLists]) {
      const parts = cut(piece, minChars);
      if (parts.length > 1) return parts;
    }
    return cutInside(piece, minChars);
  });
}

export function readPiece(parse: (markdown: string) => Node, piece: string): ReadPiece {
  const isBelowBlank = /^[ \t]*\r?\n/.test(ownTextOf(piece));
  try {
    return { blocks: parse(piece).children, levels: restLevels(piece), isBelowBlank };
  } catch (cause) {
    throw new Error('progressive open: a piece of the note could not be read', { cause });
  }
}

/** Adds pieces at the end of the document. */
export function appendPieces(tr: Transaction, pieces: readonly ReadPiece[]): void {
  for (const { blocks, levels, isBelowBlank } of pieces) {
    const [end, open, rest] = [tr.doc.content.size, tr.doc.lastChild, blocks[0]];
    if (levels === 0 || !open || !rest) {
      tr.insert(end, blocks);
      continue;
    }
    const place = end - levels;
    const before = tr.doc.resolve(place).parent;
    const content = Fragment.from([withoutOpening(rest, levels), ...blocks.slice(1)]);
    tr.step(new ReplaceStep(place, end, new Slice(content, levels, 0)));
    if (before.isTextblock) rememberParts(tr.doc.resolve(place).parent, before, innermost(rest, levels));
    // One blank line between its items makes the whole list loose.
    const spread = isBelowBlank || rest.attrs['spread'] === true;
    if (isList(open) && spread && !open.attrs['spread']) tr.setNodeAttribute(end - open.nodeSize, 'spread', true);
  }
}

/** A text without the letter in front, and a table without the header, which made them go on. */
function withoutOpening(node: Node, levels: number): Node {
  const { firstChild, content } = node;
  if (!firstChild) return node;
  if (levels > 1) return node.copy(content.replaceChild(0, withoutOpening(firstChild, levels - 1)));
  if (node.isTextblock) return node.copy(content.cut(STAND_IN.length));
  return isNode(node, 'table') ? node.copy(content.cut(firstChild.nodeSize)) : node;
}

function innermost(node: Node, levels: number): Node {
  return levels > 1 && node.firstChild ? innermost(node.firstChild, levels - 1) : node;
}
