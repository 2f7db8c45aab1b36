/**
 * Plain text may hold dollars that would come back as a formula, with all that stands between them as bare characters:
 * `5$, **not** 6$`. The first of such a pair gets a backslash. Formulas are nodes of their own and stay as they are.
 */
import { formulaEnd } from './convention-scan';
import { cutText, isAutolink } from './conventions';
import { type SyntaxNode, textOf } from './syntax-tree';

const INLINE_CONTAINERS: ReadonlySet<string> = new Set(['paragraph', 'heading', 'tableCell']);

export function escapeLiteralDollars(node: SyntaxNode): SyntaxNode {
  if (!node.children) return node;
  if (!INLINE_CONTAINERS.has(node.type)) return { ...node, children: node.children.map(escapeLiteralDollars) };
  const leaves = node.children.flatMap(leavesOf);
  const line = leaves.map(({ text }) => text).join('');
  const openers = new Map<SyntaxNode, number[]>();
  let start = 0;
  for (const { node: leaf, text } of leaves) {
    const dollars = leaf?.type === 'text' ? [...text.matchAll(/\$/g)].map(({ index }) => index) : [];
    const found = dollars.filter((at) => formulaEnd(line, start + at) !== null);
    if (leaf && found.length > 0) openers.set(leaf, found);
    start += text.length;
  }
  return openers.size > 0 ? withEscapes(node, openers) : node;
}

/** What is no text stands for one character of a formula, and so does a backslash: it will be written as two. */
function leavesOf(node: SyntaxNode): { readonly node?: SyntaxNode; readonly text: string }[] {
  if (node.type === 'text') return [{ node, text: textOf(node).replaceAll('\\', '*') }];
  const isOpaque = !node.children || isAutolink(node['url'], node.children.map(textOf).join(''));
  if (isOpaque) return [{ text: textOf(node) || '*' }];
  return [{ text: '*' }, ...(node.children ?? []).flatMap(leavesOf), { text: '*' }];
}

function withEscapes(node: SyntaxNode, openers: ReadonlyMap<SyntaxNode, readonly number[]>): SyntaxNode {
  if (!node.children) return node;
  const children = node.children.flatMap((child) => {
    const found = (openers.get(child) ?? []).map((at) => ({ at, node: ESCAPED_DOLLAR }));
    return cutText(withEscapes(child, openers), found);
  });
  return { ...node, children };
}

const ESCAPED_DOLLAR = { type: 'qvEscapedMarkdownConvention', value: '$', raw: '\\$', visible: '$', literal: true };
