/** In a mail the line "-- " stands above the signature. In Markdown it would make a heading of the line before it. */
import type { TextRange } from '@/domain/text-ranges';
import { parseMarkdownTree, rangeOfNode, walkMarkdownTree } from './markdown-tree';

const SIGN = /(?<=\S[^\n]*\n)-- (?:\n(?=.*\S)|$)/gm;

/** The text with the signature as a paragraph of its own. */
export function partSignature(markdown: string): string {
  if (markdown.search(SIGN) < 0) return markdown;
  const asWritten: TextRange[] = [];
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => {
    if (node.type === 'code' || node.type === 'html') asWritten.push(rangeOfNode(node));
  });
  return markdown.replace(SIGN, (sign, index: number) => {
    if (asWritten.some(({ from, to }) => from <= index && index < to)) return sign;
    return sign.endsWith('\n') ? '\n\\--\\\n' : '\n\\--';
  });
}
