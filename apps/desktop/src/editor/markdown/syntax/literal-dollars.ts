/**
 * Plain text may hold dollars that would come back as a formula, with all that stands between them as bare characters:
 * `5$, **not** 6$`. The first of such a pair gets a backslash. Formulas are nodes of their own and stay as they are.
 */
import { formulaEnd } from './convention-scan';
import { cutText, isAutolink } from './conventions';
import { type SyntaxNode, TEXT_BLOCKS, textOf } from './syntax-tree';

export function escapeLiteralDollars(node: SyntaxNode): SyntaxNode {
  if (!node.children) return node;
  if (!TEXT_BLOCKS.has(node.type)) return { ...node, children: node.children.map(escapeLiteralDollars) };
  const leaves = node.children.flatMap(leavesOf);
  let line = leaves.map(({ text }) => text).join('');
  const openers = new Map<SyntaxNode, number[]>();
  // From the end, because a dollar that gets a backslash closes no formula any more.
  let start = line.length;
  for (const { node: leaf, text } of leaves.toReversed()) {
    start -= text.length;
    for (const at of leaf ? loneDollars(leaf, text).toReversed() : []) {
      if (!leaf || formulaEnd(line, start + at) === null) continue;
      openers.set(leaf, openers.get(leaf) ?? []);
      openers.get(leaf)?.push(at);
      line = `${line.slice(0, start + at)}*${line.slice(start + at + 1)}`;
    }
  }
  return openers.size > 0 ? withEscapes(node, openers) : node;
}

/**
 * The pieces of a line, for finding formulas: what is no text counts as one character, and so does a backslash, which
 * will be written as two.
 */
function leavesOf(node: SyntaxNode): { readonly node?: SyntaxNode; readonly text: string }[] {
  if (node.type === 'text') return [{ node, text: textOf(node).replaceAll('\\', '*') }];
  if (isConvention(node)) return [{ node, text: node['visible'] === node.value ? String(node['raw']) : textOf(node) }];
  const isOpaque = !node.children || isAutolink(node['url'], node.children.map(textOf).join(''));
  if (isOpaque) return [{ text: textOf(node) || '*' }];
  return [{ text: '*' }, ...(node.children ?? []).flatMap(leavesOf), { text: '*' }];
}

/** The formulas of a convention are none of them. */
function loneDollars(leaf: SyntaxNode, text: string): number[] {
  const found: number[] = [];
  for (let at = text.indexOf('$'); at >= 0;) {
    const end = isConvention(leaf) ? formulaEnd(text, at) : null;
    if (end === null) found.push(at);
    at = text.indexOf('$', end ?? at + 1);
  }
  return found;
}

function isConvention({ type }: SyntaxNode): boolean {
  return type === 'qvMarkdownConvention' || type === 'qvEscapedMarkdownConvention';
}

function withEscapes(node: SyntaxNode, openers: ReadonlyMap<SyntaxNode, readonly number[]>): SyntaxNode {
  if (!node.children) return node;
  const children = node.children.flatMap((child) => {
    if (isConvention(child)) return [openers.has(child) ? { ...child, opensFormula: true } : child];
    const found = (openers.get(child) ?? []).toReversed().map((at) => ({ at, node: ESCAPED_DOLLAR }));
    return cutText(withEscapes(child, openers), found);
  });
  return { ...node, children };
}

const ESCAPED_DOLLAR = { type: 'qvEscapedMarkdownConvention', value: '$', raw: '\\$', visible: '$', literal: true };
