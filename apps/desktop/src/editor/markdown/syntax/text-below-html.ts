/**
 * A line that begins with a tag such as `<div>` is HTML to its end, and so are the lines below. Text that comes behind such a
 * tag, as when two paragraphs are joined, would be no text any more: it gets a paragraph of its own. Formats around such a
 * tag, as when a whole note becomes bold, would turn the HTML into letters: they go.
 */
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { type SyntaxNode, textOf } from './syntax-tree';
import { holdsBlocks } from './tag-pairs';

export function putTextBelowHtml(node: SyntaxNode): SyntaxNode {
  if (!holdsBlocks(node)) return node;
  return { ...node, children: node.children.flatMap(partParagraph) };
}

function partParagraph(node: SyntaxNode): SyntaxNode[] {
  const [first, ...others] = node.children ?? [];
  if (node.type !== 'paragraph') return [putTextBelowHtml(node)];
  const html = first && withoutFormats(first);
  if (html?.type !== 'html' || (html === first && others.length === 0) || !swallowsText(textOf(html))) return [node];
  const below = others.length > 0 ? partParagraph({ ...node, children: others }) : [];
  return [{ ...node, children: [html] }, ...below];
}

function withoutFormats(node: SyntaxNode): SyntaxNode {
  const [inside] = node['isMark'] === true ? (node.children ?? []) : [];
  return inside ? withoutFormats(inside) : node;
}

const reader = unified().use(remarkParse);

function swallowsText(html: string): boolean {
  return reader.parse(`${html}x`).children.at(-1)?.type === 'html';
}
