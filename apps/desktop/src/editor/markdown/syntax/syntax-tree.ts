/**
 * The Markdown syntax tree as our transforms see it: plain nodes whose further fields depend on their type. Notes from
 * other editors hold HTML in many shapes; each tag that stands on a line of its own is an HTML node of its own here.
 */
import type { MarkdownNode } from '@milkdown/kit/transformer';
import { $remark } from '@milkdown/kit/utils';
import type { Extension as FromMarkdownExtension } from 'mdast-util-from-markdown';
import type { Options as ToMarkdownExtension } from 'mdast-util-to-markdown';
import type { Extension as MicromarkExtension } from 'micromark-util-types';
import type { Processor } from 'unified';

export type SyntaxNode = MarkdownNode;

/** A change of the whole tree between parsing and the document. `source` is the text that was parsed. */
export function syntaxTransform(name: string, change: (tree: SyntaxNode, source: string) => void) {
  return $remark(name, () => () => (tree, file) => change(tree as SyntaxNode, String(file)));
}

interface SyntaxExtension {
  /** New constructs for the parser. */
  readonly read?: MicromarkExtension;
  /** What the parser's tokens become in the tree. */
  readonly build?: FromMarkdownExtension;
  /** How nodes of the tree are written. */
  readonly write?: ToMarkdownExtension;
}

/** Teaches the Markdown parser and serializer something new. */
export function syntaxExtension(name: string, { read, build, write }: SyntaxExtension) {
  return $remark(
    name,
    () =>
      function extend(this: Processor) {
        const data = this.data();
        if (read) (data.micromarkExtensions ??= []).push(read);
        if (build) (data.fromMarkdownExtensions ??= []).push(build);
        if (write) (data.toMarkdownExtensions ??= []).push(write);
      },
  );
}

/**
 * Gives nodes the stretch of text from `first` to `last`. A transform that takes wrapper lines away calls it, so that
 * the lines stay with the blocks that they wrap; blocks with the same stretch are kept, or written anew, together.
 */
export function coverSource(nodes: readonly SyntaxNode[], first: SyntaxNode, last: SyntaxNode): void {
  const [start, end] = [first.position?.start, last.position?.end];
  for (const node of nodes) {
    if (start && end) node.position = { start, end };
    else delete node.position;
  }
}

/** The blocks whose children are text and formats. */
export const TEXT_BLOCKS: ReadonlySet<string> = new Set(['paragraph', 'heading', 'tableCell']);

export function textOf(node: SyntaxNode): string {
  return typeof node.value === 'string' ? node.value : '';
}

/** The value of an HTML node, or of a paragraph that holds nothing else: the framework wraps block HTML so. */
export function htmlValueOf(node: SyntaxNode): string | null {
  if (node.type === 'html') return textOf(node);
  const only = node.type === 'paragraph' && node.children?.length === 1 ? node.children[0] : undefined;
  return only?.type === 'html' ? textOf(only) : null;
}

/** The text with every run of blanks and line breaks as one blank. */
export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
