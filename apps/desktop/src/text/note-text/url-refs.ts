/**
 * Finds the addresses of links and images in a Markdown text, also in its HTML and its definitions, and puts others in
 * their place. Nothing else of the text changes.
 */
import type { Definition, Image, ImageReference, Link, Nodes } from 'mdast';
import type { TextRange } from '@/domain/text-ranges';
import { decodeAttributeEntities, escapeBlockAttribute } from './html-code';
import { openingTagsOf } from './html-tags';
import { destinationOf, parseMarkdownTree, rangeOfNode, walkMarkdownTree } from './markdown-tree';

export interface UrlReference {
  readonly start: number;
  readonly end: number;
  /** As written, with the angle brackets that Markdown may have around it. */
  readonly raw: string;
  /** The address itself, without escapes and character references. */
  readonly url: string;
  readonly kind: 'image' | 'link';
  readonly isHtml: boolean;
}

export function findMarkdownUrlRefs(markdown: string): UrlReference[] {
  return referencesIn(markdown, nodesOf(markdown));
}

function referencesIn(markdown: string, nodes: readonly Nodes[]): UrlReference[] {
  const kinds = new Map<string, UrlReference['kind']>();
  for (const node of nodes) {
    if (node.type === 'imageReference') kinds.set(node.identifier, 'image');
    if (node.type === 'linkReference' && !kinds.has(node.identifier)) kinds.set(node.identifier, 'link');
  }
  return nodes
    .flatMap((node): (UrlReference | null)[] => {
      if (node.type === 'html') return htmlReferences(markdown, rangeOfNode(node));
      if (node.type === 'image' || node.type === 'link') return [referenceOf(markdown, node, node.type)];
      const kind = node.type === 'definition' ? kinds.get(node.identifier) : undefined;
      return node.type === 'definition' && kind ? [referenceOf(markdown, node, kind)] : [];
    })
    .filter((reference) => reference !== null)
    .sort((a, b) => a.start - b.start);
}

function nodesOf(markdown: string): Nodes[] {
  const nodes: Nodes[] = [];
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => void nodes.push(node));
  return nodes;
}

function referenceOf(
  markdown: string,
  node: Link | Image | Definition,
  kind: UrlReference['kind'],
): UrlReference | null {
  const place = destinationOf(node);
  if (!place || node.url === '') return null;
  const { from: start, to: end } = place;
  return { start, end, raw: markdown.slice(start, end), url: node.url, kind, isHtml: false };
}

function htmlReferences(markdown: string, { from, to }: TextRange): UrlReference[] {
  return openingTagsOf(markdown.slice(from, to))
    .flatMap(({ attributes }) => attributes)
    .filter(({ name, value, isQuoted }) => (name === 'src' || name === 'href') && isQuoted && value !== '')
    .map(({ name, value, start }) => ({
      start: from + start,
      end: from + start + value.length,
      raw: value,
      url: decodeAttributeEntities(value),
      kind: name === 'src' ? 'image' : 'link',
      isHtml: true,
    }));
}

// Other addresses in their place

export interface TextReplacement {
  readonly start: number;
  readonly end: number;
  readonly value: string;
}

/** The replacements may stand in any order, but not overlap. */
export function applyTextReplacements(text: string, replacements: readonly TextReplacement[]): string {
  let changed = '';
  let end = 0;
  for (const replacement of replacements.toSorted((a, b) => a.start - b.start)) {
    changed += text.slice(end, replacement.start) + replacement.value;
    ({ end } = replacement);
  }
  return changed + text.slice(end);
}

/** The reference with another address, written so that it reads back as that address. */
export function withUrl(
  { start, end, raw, isHtml }: UrlReference,
  url: string,
  bareAngleUrls = false,
): TextReplacement {
  if (isHtml) return { start, end, value: escapeBlockAttribute(url) };
  return { start, end, value: writeDestination(url, raw.startsWith('<') && !bareAngleUrls) };
}

/** An address with blanks, or with a bracket that has no partner, is one only between angle brackets. */
function writeDestination(url: string, isAngled: boolean): string {
  const escaped = escapeText(url, /[<>\\]/g);
  return isAngled || !BARE_DESTINATION.test(url) ? `<${escaped}>` : escaped;
}

const BARE_DESTINATION = /^[^\s<>()\\]*(?:\([^\s<>()\\]*\)[^\s<>()\\]*)*$/;

/** Keeps these characters, and what would read as a character reference, as they are. Neither may go over a line. */
function escapeText(text: string, special: RegExp): string {
  return text
    .replace(special, '\\$&')
    .replace(/&(?=#?\w+;)/g, '\\&')
    .replace(/[\r\n]+/g, ' ');
}

interface RewriteOptions {
  /**
   * Only images change. One whose definition a link uses too gets the new address for itself, and the definition stays.
   */
  readonly inlineReferenceImages?: boolean;
  /** Leaves angle brackets out where the new address needs none. */
  readonly bareAngleUrls?: boolean;
}

/** `urls` leads from each old address, as written or as meant, to the new one. */
export function rewriteMarkdownUrls(
  markdown: string,
  urls: ReadonlyMap<string, string>,
  { inlineReferenceImages = false, bareAngleUrls = false }: RewriteOptions = {},
): string {
  const nodes = nodesOf(markdown);
  const shared = inlineReferenceImages ? definitionsOfLinks(nodes) : new Map<string, Definition>();
  const keptPlaces = new Set([...shared.values()].map((definition) => destinationOf(definition)?.from));

  const references = referencesIn(markdown, nodes).flatMap((reference) => {
    if (inlineReferenceImages && (reference.kind === 'link' || keptPlaces.has(reference.start))) return [];
    const written = reference.isHtml ? reference.raw : reference.raw.replace(/^<(.*)>$/s, '$1');
    const url = newUrlOf(written, urls) || newUrlOf(reference.url, urls);
    return url ? [withUrl(reference, url, bareAngleUrls)] : [];
  });
  const images = nodes.flatMap((node) => {
    const definition = node.type === 'imageReference' ? shared.get(node.identifier) : undefined;
    const url = definition && newUrlOf(definition.url, urls);
    return node.type === 'imageReference' && url ? [inlineImage(markdown, node, url, definition.title)] : [];
  });
  return applyTextReplacements(markdown, [...references, ...images]);
}

function newUrlOf(url: string, urls: ReadonlyMap<string, string>): string | undefined {
  // Half of a pair of code units can't be encoded.
  return urls.get(url) ?? (/\p{Surrogate}/u.test(url) ? undefined : urls.get(encodeURI(url).replaceAll('%25', '%')));
}

function definitionsOfLinks(nodes: readonly Nodes[]): ReadonlyMap<string, Definition> {
  const used = new Set(nodes.map((node) => (node.type === 'linkReference' ? node.identifier : null)));
  const definitions = new Map<string, Definition>();
  for (const node of nodes) {
    // Of two definitions with one name the first counts.
    if (node.type !== 'definition' || !used.has(node.identifier) || definitions.has(node.identifier)) continue;
    definitions.set(node.identifier, node);
  }
  return definitions;
}

/** `![alt][name]` becomes `![alt](url "title")`. */
function inlineImage(markdown: string, image: ImageReference, url: string, title?: string | null): TextReplacement {
  const { from, to: end } = rangeOfNode(image);
  const name =
    image.referenceType === 'shortcut'
      ? ''
      : (/(?<=\])\[(?:\\.|[^\\[\]])*\]$/s.exec(markdown.slice(from, end))?.[0] ?? '');
  const written = title ? ` "${escapeText(title, /["\\]/g)}"` : '';
  return { start: end - name.length, end, value: `(${writeDestination(url, false)}${written})` };
}
