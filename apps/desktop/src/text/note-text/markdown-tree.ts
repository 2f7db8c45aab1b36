/**
 * Reads Markdown for its places: where its links, images, code and HTML stand in the text. Whoever changes a note by them
 * leaves every other byte as it was. The editor's document is made by the editor's own parser.
 */
import type { Definition, Image, Link, Nodes, Root } from 'mdast';
import type { CompileContext, Token } from 'mdast-util-from-markdown';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { type Processor, unified } from 'unified';
import type { TextRange } from '@/domain/text-ranges';
import { exceedsParserLimits } from './parser-limits';
import { steadySyntax } from './steady-syntax';

/** Empty for a text that the parser can't take: see `exceedsParserLimits`. */
export function parseMarkdownTree(markdown: string): Root {
  if (exceedsParserLimits(markdown)) return { type: 'root', children: [] };
  // The parser leaves a byte-order mark out and counts from behind it. An empty line in its place keeps all places true.
  return parser.parse(markdown.replace(/^\uFEFF/, '\n'));
}

/** Visits the node and all in it, in the order of the text. A visitor that answers false isn't led inside. */
export function walkMarkdownTree(node: Nodes, visit: (node: Nodes) => boolean | void): void {
  if (visit(node) === false || !('children' in node)) return;
  for (const child of node.children as readonly Nodes[]) walkMarkdownTree(child, visit);
}

export function rangeOfNode({ position }: Nodes): TextRange {
  return { from: position?.start.offset ?? 0, to: position?.end.offset ?? 0 };
}

/** Where the address stands, with its angle brackets if it has any. An address that stands for itself has no such place. */
export function destinationOf(node: Link | Image | Definition): TextRange | undefined {
  return destinations.get(node);
}

const destinations = new WeakMap<Nodes, TextRange>();

const parser = unified().use(remarkParse).use(remarkGfm).use(steadySyntax).use(rememberDestinations).freeze();

function rememberDestinations(this: Processor): void {
  const exit = { resourceDestination: remember, definitionDestination: remember };
  (this.data().fromMarkdownExtensions ??= []).push({ exit });
}

function remember(this: CompileContext, { start, end }: Token): undefined {
  const node = this.stack.at(-1);
  if (node && node.type !== 'fragment') destinations.set(node, { from: start.offset, to: end.offset });
}
