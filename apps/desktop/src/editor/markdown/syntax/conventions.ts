/**
 * Keeps the inline syntaxes of other Markdown tools as their author typed them: `#tag`, `==highlight==`, `$formula$`,
 * `[[link]]`. What the author escaped, so that it wouldn't read as one, keeps its escapes.
 */
import { $remark } from '@milkdown/kit/utils';
import type { Processor } from 'unified';
import { steadySyntax } from '@/text/note-text/steady-syntax';
import { parseWikiLinkSource } from '@/text/note-text/wiki-links';
import { findConventionMatches } from './convention-scan';
import {
  type EscapedConvention,
  findEscapedConventions,
  serializeConventionText,
  serializeEscapedConvention,
} from './convention-text';
import { createCutTexts } from './cut-texts';
import { type SyntaxNode, syntaxExtension, textOf } from './syntax-tree';
import { wholeSyntax } from '@/text/note-syntax/whole-syntax';

declare module 'mdast' {
  interface RootContentMap {
    qvEscapedMarkdownConvention: Literal & EscapedConvention & { type: 'qvEscapedMarkdownConvention' };
  }
}

export const markdownConventions = [
  syntaxExtension('qvMarkdownConventions', {
    ...wholeSyntax,
    write: {
      handlers: {
        qvMarkdownConvention: serializeConventionText,
        qvWikiLink: serializeConventionText,
        qvEscapedMarkdownConvention: serializeEscapedConvention,
      },
    },
  }),
  $remark('qvMarkdownConventionPass', () => annotateParsedText),
].flat();

/**
 * Belongs to the parsing itself: the framework's transforms, which follow it, cut texts at line breaks, and then nobody
 * knows any more how a text was written.
 */
function annotateParsedText(this: Processor): void {
  const { parser } = this;
  if (!parser) return;
  steadySyntax.call(this);
  const cutTexts = createCutTexts();
  (this.data().fromMarkdownExtensions ??= []).unshift(cutTexts.extension);
  this.parser = (text, file) => {
    const tree = parser(text, file);
    cutTexts.place(text);
    annotateConventions(tree as SyntaxNode, text);
    return tree;
  };
}

/** Makes nodes of the conventions in every text of a freshly parsed tree. */
export function annotateConventions(node: SyntaxNode, source: string, inTableCell = false): void {
  if (!node.children) return;
  if (node.type === 'link' && isAutolink(node['url'], node.children.map(textOf).join(''))) return;

  const inCell = inTableCell || node.type === 'tableCell';
  node.children = node.children.flatMap((child) => {
    annotateConventions(child, source, inCell);
    if (child.type !== 'text') return [child];
    return splitEscapedConventions(child, source, inCell).flatMap(splitConventions);
  });
}

/** Whether a link shows its own address, as `<https://example.org/#inbox>` does. Cut into pieces it would be no autolink. */
export function isAutolink(url: unknown, text: string): boolean {
  return ['', 'http://', 'mailto:'].some((prefix) => url === prefix + text);
}

function splitEscapedConventions(node: SyntaxNode, source: string, inTableCell: boolean): SyntaxNode[] {
  const text = textOf(node);
  const raw = node.position ? source.slice(node.position.start.offset, node.position.end.offset) : text;
  if (raw === text) return [node];
  const found = findEscapedConventions(raw, text, inTableCell).map(({ at, ...convention }) => ({
    at,
    node: { type: 'qvEscapedMarkdownConvention', value: convention.visible, ...convention },
  }));
  return cutText(node, found);
}

function splitConventions(node: SyntaxNode): SyntaxNode[] {
  if (node.type !== 'text') return [node];
  const found = findConventionMatches(textOf(node)).map(({ index, text }) => ({
    at: index,
    node: { type: parseWikiLinkSource(text) ? 'qvWikiLink' : 'qvMarkdownConvention', value: text },
  }));
  return cutText(node, found);
}

/** Puts each node in the place of the text that it holds. */
export function cutText(
  node: SyntaxNode,
  found: readonly { readonly at: number; readonly node: SyntaxNode }[],
): SyntaxNode[] {
  if (found.length === 0) return [node];
  const text = textOf(node);
  const pieces: SyntaxNode[] = [];
  let end = 0;
  for (const { at, node: piece } of found) {
    pieces.push({ type: 'text', value: text.slice(end, at) }, piece);
    end = at + textOf(piece).length;
  }
  pieces.push({ type: 'text', value: text.slice(end) });
  return pieces.filter((piece) => textOf(piece) !== '');
}
