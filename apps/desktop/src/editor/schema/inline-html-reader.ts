/**
 * Formats that Markdown has no syntax for stand in a note as pairs of HTML tags. Here is which tag means which format, and
 * how the pairs are found in parsed text. A tag that means none, or has no partner, stays HTML and is written back as it
 * was.
 */
import type { MarkName } from '@/text/note-schema/note-types';
import { type SyntaxNode, syntaxTransform, textOf } from '../markdown/syntax/syntax-tree';
import { hasClass, type HtmlTag, readTag, type ReplacePair, replaceTagPairs } from '../markdown/syntax/tag-pairs';
import { isOfficeAddress } from './office-anchor';

interface InlineHtmlSpec {
  readonly markName: MarkName;
  readonly tag: string;
  /** The opening tag as it is written. */
  readonly open: string | ((attrs: MarkAttrs) => string);
  /** Whether a tag of this name means this format. */
  readonly test?: (tag: HtmlTag) => boolean;
  readonly parseAttrs?: (tag: HtmlTag) => MarkAttrs;
}

export type MarkAttrs = Readonly<Record<string, string | null>>;

/** The first row that fits a tag wins: a span that names a colour and then a size means the colour. */
export const SPECS: readonly InlineHtmlSpec[] = [
  { markName: 'underline', tag: 'u', open: '<u>' },
  {
    markName: 'spoiler',
    tag: 'span',
    open: '<span class="tg-spoiler">',
    test: (tag) => hasClass(tag, 'tg-spoiler'),
  },
  { markName: 'subscript', tag: 'sub', open: '<sub>' },
  { markName: 'superscript', tag: 'sup', open: '<sup>' },
  { markName: 'reveal', tag: 'span', open: '<span class="qv-reveal">', test: (tag) => hasClass(tag, 'qv-reveal') },
  {
    markName: 'textColor',
    tag: 'span',
    open: ({ color }) => `<span style="color:${safeStyleValue(color)}">`,
    test: (tag) => tag.attributes.size === 1 && firstStyle(tag, 'color') !== null,
    parseAttrs: (tag) => ({ color: firstStyle(tag, 'color') }),
  },
  {
    markName: 'highlight',
    tag: 'mark',
    open: ({ color }) => (color ? `<mark style="background-color:${safeStyleValue(color)}">` : '<mark>'),
    parseAttrs: ({ attributes }) => {
      const color = /(?:^|;)\s*background(?:-color)?\s*:([^;]*)/i.exec(attributes.get('style') ?? '')?.[1]?.trim();
      return { color: color || null };
    },
  },
  fontFormat('fontFamily', 'font-family'),
  fontFormat('fontSize', 'font-size'),
];

function fontFormat(markName: MarkName, property: string): InlineHtmlSpec {
  return {
    markName,
    tag: 'span',
    open: ({ value }) => `<span style="${property}:${safeStyleValue(value)}">`,
    test: (tag) => [...tag.attributes.keys()][0] === 'style' && firstStyle(tag, property) !== null,
    parseAttrs: (tag) => ({ value: firstStyle(tag, property) }),
  };
}

/** The value of a style's first property when that is the one asked for. */
function firstStyle({ attributes }: HtmlTag, property: string): string | null {
  const [, name = '', value = ''] = /^([^:;]*):([^;]*)/.exec(attributes.get('style') ?? '') ?? [];
  return (name.trim().toLowerCase() === property && value.trim()) || null;
}

/** Cleans a value, so that it can't end the attribute or the tag early. */
function safeStyleValue(value: string | null | undefined): string {
  return (value ?? '')
    .replaceAll('"', "'")
    .replace(/[<>\r\n]/g, ' ')
    .trim();
}

/** Reading: puts a `qvInlineHtml` node, or a link, in the place of each pair of tags. */
export const inlineHtmlTransform = syntaxTransform('qvInlineHtml', (tree) => {
  if (tree.children) tree.children = pairInlineHtml(tree.children);
});

function pairInlineHtml(nodes: SyntaxNode[]): SyntaxNode[] {
  for (const node of nodes) {
    if (node.children) node.children = pairInlineHtml(node.children);
  }
  // Blocks never get further: the tag of a block stands in a paragraph of its own.
  if (!nodes.some((node) => node.type === 'html' || (node.type === 'text' && textOf(node).includes('<')))) return nodes;
  const whole = splitAnchorSpans(repairQuotedStyles(repairQuotedStyles(nodes, 'span'), 'mark'));
  return replaceTagPairs(whole, openPair);
}

function openPair(tag: HtmlTag): ReplacePair | null {
  if (tag.rest !== '') return null;
  const url = hrefOf(tag);
  if (url) {
    const title = tag.attributes.get('title')?.trim() || null;
    return (children) =>
      children.some(isVisible) || isOfficeAddress(url) ? [{ type: 'link', url, title, children }] : null;
  }
  const format = SPECS.find(({ tag: name, test }) => name === tag.name && (!test || test(tag)));
  if (!format) return null;
  const { markName, parseAttrs } = format;
  return (children) => [{ type: 'qvInlineHtml', markName, ...(parseAttrs && { attrs: parseAttrs(tag) }), children }];
}

function hrefOf(tag: HtmlTag): string | null {
  return (tag.name === 'a' && tag.attributes.get('href')?.trim()) || null;
}

function isVisible(node: SyntaxNode): boolean {
  if (node.children) return node.children.some(isVisible);
  if (node.type === 'text') return textOf(node).trim() !== '';
  if (node.type === 'html') return !isBareInlineTag(textOf(node)) && readTag(textOf(node))?.name !== 'br';
  return node.type !== 'break';
}

const BARE_TAGS: ReadonlySet<string> = new Set(
  'span a font abbr bdi bdo cite data dfn ins kbd label q samp small time var'.split(' '),
);

/** Whether this is a single tag that shows nothing by itself, and is hidden in the editor. */
export function isBareInlineTag(html: string): boolean {
  const tag = readTag(html);
  return tag !== null && tag.rest === '' && BARE_TAGS.has(tag.name) && !hrefOf(tag);
}

// Tags that Markdown took for text

const QUOTED_STYLES = {
  span: /<span\s+style\s*=\s*"([^<>]*)"\s*>/gi,
  mark: /<mark\s+style\s*=\s*"([^<>]*)"\s*>/gi,
};

/**
 * Double quotes around the name of a font end the style's attribute early, and the whole tag is no tag any more. It
 * becomes one again when the text behind has a closing tag left for it.
 */
function repairQuotedStyles(nodes: readonly SyntaxNode[], name: keyof typeof QUOTED_STYLES): readonly SyntaxNode[] {
  const pattern = QUOTED_STYLES[name];
  if (!nodes.some((node) => node.type === 'text' && textOf(node).search(pattern) >= 0)) return nodes;

  const steps = nodes.map((node) => {
    const tag = node.type === 'html' ? readTag(textOf(node)) : null;
    return tag?.name === name && tag.rest === '' ? (tag.isClosing ? -1 : 1) : 0;
  });
  const closingsBehind = steps.map(() => 0);
  for (let index = nodes.length - 1; index > 0; index -= 1) {
    closingsBehind[index - 1] = Math.max((closingsBehind[index] ?? 0) - (steps[index] ?? 0), 0);
  }

  let opened = 0;
  return nodes.flatMap((node, index) => {
    opened = Math.max(opened + (steps[index] ?? 0), 0);
    return replaceInText(node, pattern, ([, style = '']) => {
      const isBroken = /^\s*(?:font-family|font-size|color|background-color)\s*:[^"]*"/i.test(style);
      if (!isBroken || (closingsBehind[index] ?? 0) <= opened) return null;
      opened += 1;
      return [`<${name} style="${safeStyleValue(style)}">`];
    });
  });
}

/** The empty span that marks a place to jump to. */
const ANCHOR_SPAN = /(<span id="[^"'<>\s]+"\s+class="anchor">)(<\/span>)/g;

function splitAnchorSpans(nodes: readonly SyntaxNode[]): SyntaxNode[] {
  return nodes.flatMap((node) => replaceInText(node, ANCHOR_SPAN, ([, ...tags]) => tags));
}

/** Puts HTML in the place of what a pattern finds; null leaves that text as it is. */
function replaceInText(
  node: SyntaxNode,
  pattern: RegExp,
  tagsOf: (found: readonly string[]) => readonly string[] | null,
): SyntaxNode[] {
  if (node.type !== 'text') return [node];
  const text = textOf(node);
  const parts: SyntaxNode[] = [];
  let from = 0;
  for (const found of text.matchAll(pattern)) {
    const tags = tagsOf(found);
    if (!tags) continue;
    if (found.index > from) parts.push({ type: 'text', value: text.slice(from, found.index) });
    parts.push(...tags.map((value) => ({ type: 'html', value })));
    from = found.index + found[0].length;
  }
  if (from === 0) return [node];
  return from < text.length ? [...parts, { type: 'text', value: text.slice(from) }] : parts;
}
