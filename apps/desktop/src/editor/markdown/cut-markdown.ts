/**
 * Cuts a long Markdown text into pieces that can be parsed one by one and give the document of the whole. A piece carries
 * the definitions that it names and that stand elsewhere, so read it with the editor's parser, which takes them off again.
 */
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { cutBefore, freeLines } from '@/domain/markdown-blocks/split';
import { type Definitions, definitionsByLabel, findDefinitions, withDefinitions } from './definitions';
import type { SyntaxNode } from './syntax-tree';

/** Each piece but the last has at least `minChars` characters, and each holds a block. */
export function cutMarkdown(markdown: string, minChars: number): string[] {
  // The parser ends a line there, too, and then nobody has looked at each line.
  if (/\r(?!\n)/.test(markdown)) return [markdown];
  const { lines } = freeLines(markdown);
  const isBeginning = (line: string) => BEGINS_BLOCK.test(line);
  const [first = '', ...rest] = cutBefore(markdown, lines, isBeginning, minChars);
  const pieces = BEGINS_WITH_BLOCK.test(first) ? [first, ...rest] : [first + (rest.shift() ?? ''), ...rest];
  if (pieces.length === 1) return pieces;
  const definitions = definitionsOf(cutBefore(markdown, lines, isBeginning, 0));
  return pieces.map((piece) => withDefinitions(piece, definitions));
}

/**
 * Lines that begin a new block wherever a blank line is above them: no item goes on there, no HTML, and no definition
 * begins, which gives no block.
 */
const BEGINS_BLOCK = /^(?![-*+](?:[ \t]|$)|\d{1,9}[.)](?:[ \t]|$))(?:[^\s<[]|\[(?:\\.|[^\\\]])+\](?!:))/;
/** A text that begins otherwise may hold nothing but definitions up to the first cut. */
const BEGINS_WITH_BLOCK = /^(?:[ \t]*\r?\n)*[^\s<[]/;

const parser = unified().use(remarkParse).use(remarkGfm);

function definitionsOf(stretches: readonly string[]): Definitions {
  const holding = stretches.filter((stretch) => stretch.includes(']:'));
  return definitionsByLabel(
    holding.flatMap((stretch) => findDefinitions(parser.parse(stretch) as SyntaxNode, stretch)),
  );
}
