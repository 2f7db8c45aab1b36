/**
 * To the Markdown parser each HTML tag is a node of its own, and what an opening and a closing tag hold are siblings
 * between them. Here such pairs are found, so that a transform can put something in their place. The cost grows with the
 * number of siblings alone, however many tags are nested or never closed.
 */
import { decodeAttributeEntities } from '@/text/note-text/html-code';
import { coverSource, htmlValueOf, type SyntaxNode } from './syntax-tree';

export interface HtmlTag {
  /** In lower case, as are the names of the attributes. */
  readonly name: string;
  readonly isClosing: boolean;
  readonly attributes: ReadonlyMap<string, string>;
  /** What the same node holds behind the tag. Whoever replaces the node must find a place for it. */
  readonly rest: string;
}

/** Answers what to put in a pair's place, given the nodes between; null leaves both tags as they are. */
export type ReplacePair = (inner: SyntaxNode[]) => SyntaxNode[] | null;

/** Nobody nests formats or blocks deeper than this, and reading them would exhaust the stack. */
const MOST_NESTED = 100;

/** `open` looks at each opening tag and answers null when it has no use for it. */
export function replaceTagPairs(
  siblings: readonly SyntaxNode[],
  open: (tag: HtmlTag) => ReplacePair | null,
): SyntaxNode[] {
  const tags = siblings.map((node) => readTag(htmlValueOf(node) ?? ''));
  const closings = new Map<string, readonly number[]>();
  const closingOf = (index: number, name: string): number => {
    const known = closings.get(name) ?? pairTags(tags, name);
    closings.set(name, known);
    return known[index] ?? -1;
  };

  const walk = (from: number, to: number, depth: number): SyntaxNode[] => {
    const result: SyntaxNode[] = [];
    for (let index = from; index < to; index += 1) {
      const node = siblings[index];
      if (!node) continue;
      const tag = tags[index];
      const replace = tag && !tag.isClosing && depth < MOST_NESTED ? open(tag) : null;
      const end = tag && replace ? closingOf(index, tag.name) : -1;
      const closing = end < to ? siblings[end] : undefined;
      if (!replace || !closing) {
        result.push(node);
        continue;
      }
      const inner = walk(index + 1, end, depth + 1);
      const replaced = replace(inner);
      if (replaced) coverSource(replaced, node, closing);
      for (const taken of replaced ?? [node, ...inner, closing]) result.push(taken);
      index = end;
    }
    return result;
  };
  return walk(0, siblings.length, 0);
}

/**
 * For each index the one that closes a tag of this name opened there, or -1. Between the two only nodes count that hold
 * one tag and nothing else, for that is how the editor writes them.
 */
function pairTags(tags: readonly (HtmlTag | null)[], name: string): readonly number[] {
  const closings = tags.map(() => -1);
  const free: number[] = [];
  for (let index = tags.length - 1; index >= 0; index -= 1) {
    const tag = tags[index];
    if (tag?.name !== name) continue;
    if (tag.rest !== '') {
      if (!tag.rest.toLowerCase().includes(`</${name}`)) closings[index] = free.at(-1) ?? -1;
    } else if (tag.isClosing) {
      free.push(index);
    } else {
      closings[index] = free.pop() ?? -1;
    }
  }
  return closings;
}

const START = /\s*<(\/?)([a-z][^\s/<>]*)/iy;
const ATTRIBUTE = /\s*([^\s"'<>/=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'=<>`]+)))?/y;
const END = /\s*\/?>/y;

/** Reads the tag that a text begins with. Of an attribute that is named twice the first one holds. */
export function readTag(html: string): HtmlTag | null {
  START.lastIndex = 0;
  const [, slash, name] = START.exec(html) ?? [];
  if (!name) return null;

  const attributes = new Map<string, string>();
  let end = START.lastIndex;
  for (;;) {
    ATTRIBUTE.lastIndex = end;
    const [written, attribute = '', double, single, bare] = ATTRIBUTE.exec(html) ?? [];
    if (!written) break;
    end += written.length;
    const key = attribute.toLowerCase();
    if (!attributes.has(key)) attributes.set(key, decodeAttributeEntities(double ?? single ?? bare ?? ''));
  }
  END.lastIndex = end;
  if (!END.test(html)) return null;
  return { name: name.toLowerCase(), isClosing: slash === '/', attributes, rest: html.slice(END.lastIndex).trim() };
}

/** Whether the children are blocks. Those of other nodes are text, where no block may stand. */
export function holdsBlocks(node: SyntaxNode): node is SyntaxNode & { children: SyntaxNode[] } {
  return node.children !== undefined && !HOLDS_TEXT.has(node.type);
}

const HOLDS_TEXT: ReadonlySet<string> = new Set(['paragraph', 'heading', 'table']);

export function hasClass(tag: HtmlTag, name: string): boolean {
  return (tag.attributes.get('class') ?? '').split(/\s+/).includes(name);
}
