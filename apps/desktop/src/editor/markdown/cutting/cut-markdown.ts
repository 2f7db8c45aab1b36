/**
 * Cuts a long Markdown text into pieces that can be parsed one by one and give the document of the whole. A piece carries
 * the definitions that it names and that stand elsewhere, so read it with the editor's parser, which takes them off again.
 */
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { cutBefore, type FreeLine, freeLines } from '@/domain/markdown-blocks/split';
import { type Definitions, definitionsByLabel, findDefinitions, withDefinitions } from './definitions';
import { ownTextStart, withoutByteOrderMark } from './own-text';
import type { SyntaxNode } from '../syntax/syntax-tree';

/** Each piece but the last has at least `minChars` characters, and each holds a block. */
export function cutMarkdown(markdown: string, minChars: number): string[] {
  // The parser ends a line there, too, and then nobody has looked at each line.
  if (/\r(?!\n)/.test(markdown)) return [markdown];
  const { lines } = freeLines(withoutByteOrderMark(markdown));
  const stretches = cutBefore(markdown, lines, (line) => STANDS_ALONE.test(line), 0);
  const pieces: string[] = [];
  let piece = '';
  let holdsBlock = false;
  for (const stretch of stretches) {
    const beginsBlock = BEGINS_BLOCK.test(stretch);
    if (beginsBlock && holdsBlock && piece.length >= minChars) {
      pieces.push(piece);
      piece = '';
    }
    piece += stretch;
    holdsBlock ||= beginsBlock;
  }
  if (pieces.length === 0) return [markdown];
  const definitions = definitionsOf(stretches);
  return [...pieces, piece].map((text) => withDefinitions(text, definitions));
}

/** Cuts a piece further, before those lines of its own text that `linesIn` finds. */
export function cutPiece(piece: string, minChars: number, linesIn: (text: string) => readonly FreeLine[]): string[] {
  if (piece.length < 2 * minChars) return [piece];
  const own = ownTextStart(piece);
  const [front, text] = [piece.slice(0, own), piece.slice(own)];
  const lines = linesIn(withoutByteOrderMark(text));
  const parts = cutBefore(text, lines, () => true, minChars);
  if (parts.length === 1) return [piece];
  const definitions = definitionsOf([front, ...cutBefore(text, lines, () => true, 0)]);
  return parts.map((part) => withDefinitions(part, definitions));
}

/** Lines with which no list goes on, wherever a blank line is above them. */
export const STANDS_ALONE = /^(?![-*+](?:[ \t]|$)|\d{1,9}[.)](?:[ \t]|$))\S/;
/** HTML may belong to what is around it, and a definition gives no block. */
export const BEGINS_BLOCK = /^(?:[ \t]*\r?\n)*(?:[^\s<[]|\[(?:\\.|[^\\\]])+\](?!:))/;

const parser = unified().use(remarkParse).use(remarkGfm);

/** "[12:30]: some words", as logs have it, is no definition: behind an address only a title may follow. */
const WORDS_AFTER_LABEL = /\[[^[\]^][^[\]]*\]:[ \t]*[^\s<[][^\s[]*[ \t]+[^\s"'(]/g;

/** The definitions in a text that is cut into stretches. */
export function definitionsOf(stretches: readonly string[]): Definitions {
  const holding = stretches.filter((stretch) => stretch.replace(WORDS_AFTER_LABEL, '').includes(']:'));
  return definitionsByLabel(
    holding.flatMap((stretch) => {
      return findDefinitions(parser.parse(withoutByteOrderMark(stretch)) as SyntaxNode, stretch);
    }),
  );
}
