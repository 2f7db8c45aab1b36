/**
 * The stretches of a Markdown text in which other syntax means nothing: code, HTML, links and images. Wiki links inside
 * them are none, and code between HTML tags stays as it is written.
 */
import { type DefaultTreeAdapterTypes, parse, parseFragment } from 'parse5';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { parseMarkdownTree, rangeOfNode, walkMarkdownTree } from './markdown-tree';
import { findWikiLinks, type FoundWikiLink } from './wiki-links';

export interface MarkdownRanges {
  readonly opaque: readonly TextRange[];
  /** From the opening tag of a `code` or `pre` element to its closing tag. The text between them is Markdown otherwise. */
  readonly htmlCode: readonly TextRange[];
}

const OPAQUE: ReadonlySet<string> = new Set([
  'code',
  'inlineCode',
  'html',
  'definition',
  'link',
  'image',
  'linkReference',
  'imageReference',
]);

export function scanMarkdownRanges(markdown: string): MarkdownRanges {
  const opaque: TextRange[] = [];
  const html: TextRange[] = [];
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => {
    if (!OPAQUE.has(node.type)) return true;
    (node.type === 'html' ? html : opaque).push(rangeOfNode(node));
    return false;
  });
  const all = mergeRanges([...opaque, ...html]);
  const links = html.length > 0 ? startingOutside(findWikiLinks(markdown), all) : [];
  const tags = html.filter((tag) => !links.some((link) => link.from <= tag.from && tag.to <= link.to));
  const htmlCode = mergeRanges(htmlCodeIn(onlyRanges(markdown, tags)));
  return { opaque: mergeRanges([...all, ...htmlCode]), htmlCode };
}

export function findWikiLinksOutsideOpaque(markdown: string): FoundWikiLink[] {
  const links = findWikiLinks(markdown);
  return links.length > 0 ? startingOutside(links, scanMarkdownRanges(markdown).opaque) : [];
}

/** The ranges that don't begin in one of the others. Both lists are in order. */
function startingOutside<Range extends TextRange>(ranges: readonly Range[], blockers: readonly TextRange[]): Range[] {
  let next = 0;
  return ranges.filter(({ from }) => {
    while ((blockers[next]?.to ?? Infinity) <= from) next += 1;
    return from < (blockers[next]?.from ?? Infinity);
  });
}

/** The text with blanks for all outside these ranges, so that every place stays where it is. */
function onlyRanges(text: string, ranges: readonly TextRange[]): string {
  let kept = '';
  let end = 0;
  for (const { from, to } of [...ranges, { from: text.length, to: text.length }]) {
    kept += text.slice(end, from).replace(/[^\r\n]/g, ' ') + text.slice(from, to);
    end = to;
  }
  return kept;
}

type HtmlNode = DefaultTreeAdapterTypes.Node;

function htmlCodeIn(html: string): TextRange[] {
  if (!HTML_CODE.test(html)) return [];
  const found: TextRange[] = [];
  walkHtml(parse(html, { sourceCodeLocationInfo: true }), (node) => {
    if (node.nodeName !== 'code' && node.nodeName !== 'pre') return true;
    const place = node.sourceCodeLocation;
    if (place) found.push({ from: place.startOffset, to: place.endOffset });
    return false;
  });
  return found;
}

const HTML_CODE = /<(?:code|pre)[\s/>]/i;

function walkHtml(node: HtmlNode, visit: (node: HtmlNode) => boolean): void {
  if (!visit(node) || !('childNodes' in node)) return;
  for (const child of node.childNodes) walkHtml(child, visit);
}

/** Writes punctuation between such tags as character references. As Markdown it would become formats and links. */
export function escapeHtmlCodeSpans(markdown: string): string {
  if (!HTML_CODE.test(markdown)) return markdown;
  let escaped = '';
  let end = 0;
  for (const { from, to } of scanMarkdownRanges(markdown).htmlCode) {
    escaped += markdown.slice(end, from) + withLiteralText(markdown.slice(from, to));
    end = to;
  }
  return escaped + markdown.slice(end);
}

function withLiteralText(html: string): string {
  let literal = '';
  let end = 0;
  walkHtml(parseFragment(html, { sourceCodeLocationInfo: true }), ({ nodeName, sourceCodeLocation: place }) => {
    if (nodeName !== '#text' || !place) return true;
    literal += html.slice(end, place.startOffset);
    end = place.endOffset;
    literal += html.slice(place.startOffset, end).replace(TEXT_PART, (part) => {
      return part.length > 1 ? part : `&#${part.charCodeAt(0)};`;
    });
    return true;
  });
  return literal + html.slice(end);
}

/** Tags that close nothing, references that are written already, and punctuation. */
const TEXT_PART = /<\/[a-z][^<>]*>|&#?\w+;|[!-/:-@[-`{-~]/gi;
