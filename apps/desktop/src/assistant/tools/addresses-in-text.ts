/**
 * Finds the web addresses in a text, each as a browser would open it, however it is written there. An address that is only a part of a
 * longer one is another address.
 */
import { cleanAssetUrl, decodeHtmlEntities } from '@/text/images/asset-references';
import { openingTagsOf } from '@/text/note-text/html-tags';
import { parseMarkdownTree, walkMarkdownTree } from '@/text/note-text/markdown-tree';

/** `isTyped` for what a person typed: there "garden.example" is a page, and elsewhere it may be a file. */
export function addressesIn(text: string, isTyped = false): readonly string[] {
  const found = new Set<string>();
  // In HTML "&amp;" is one letter, and in an address "&num=3" are five.
  for (const read of new Set([text, decodeHtmlEntities(text)])) {
    for (const { 0: written, index } of read.matchAll(isTyped ? TYPED : ADDRESS)) {
      const address = withinBrackets(written);
      const isEnclosed = ENCLOSED.has(read.charAt(index - 1) + read.charAt(index + address.length));
      const href = hrefOf(isEnclosed ? address : address.replace(/[.,;:!?*_~'’`]+$/, ''));
      if (href !== undefined) found.add(href);
    }
  }
  return [...found];
}

const LABEL = String.raw`[\p{L}\p{M}\p{N}_-]+`;
/** Browsers take these for a full stop, too. */
const DOT = String.raw`[.\u3002\uff0e\uff61]`;
const HOST = String.raw`(?<![\p{L}\p{M}\p{N}_@.-])(?:${LABEL}${DOT})+\p{L}{2,}`;
const BEGIN = String.raw`https?:|(?<![:\p{L}\p{N}])[/\\]{2}|(?<![\p{L}\p{N}.-])www\.`;
const REST = String.raw`[^\s<>"“”«»]*`;
const ADDRESS = new RegExp(String.raw`(?:${BEGIN}|${HOST}(?=(?::\d+)?[/\\?#]))${REST}`, 'giu');
const TYPED = new RegExp(`(?:${BEGIN}|${HOST})${REST}`, 'giu');

/** Between these all of it is the address, and elsewhere the sentence may end behind it. */
const ENCLOSED: ReadonlySet<string> = new Set(['()', '<>', '""']);

function hrefOf(written: string): string | undefined {
  // Markdown writes "a\_b" for "a_b".
  const address = written.replace(/\\(?=[!-.:-@[\]-`{-~])/g, '');
  const hasScheme = /^https?:/i.test(address);
  const url = hasScheme ? address : `https://${address.replace(/^[/\\]+/, '')}`;
  if (!URL.canParse(url)) return undefined;
  const { href, hostname } = new URL(url);
  return hasScheme || hostname.includes('.') ? href : undefined;
}

const CLOSING: Readonly<Record<string, string>> = { '(': ')', '[': ']', '{': '}' };

/** Ends where a bracket closes that was opened before the address. */
function withinBrackets(written: string): string {
  const open: string[] = [];
  for (const { 0: sign, index } of written.matchAll(/[()[\]{}]/g)) {
    const closing = CLOSING[sign];
    if (closing !== undefined) open.push(closing);
    else if (open.pop() !== sign) return written.slice(0, index);
  }
  return written;
}

/** Where the links of a Markdown text lead. Their addresses may hold what ends one in plain words: blanks, quotes, line breaks. */
export function linksIn(markdown: string): readonly string[] {
  const attributes = openingTagsOf(markdown).flatMap((tag) => tag.attributes);
  const links = attributes.filter(({ name }) => name === 'href').map(({ value }) => decodeHtmlEntities(value));
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => {
    if (node.type === 'link' || node.type === 'definition') links.push(node.url);
  });
  return links.flatMap((link) => openedHref(cleanAssetUrl(link)) ?? []).filter((href) => /^https?:/.test(href));
}

/** The part that all spellings of one address share. */
export function addressKey(href: string): string {
  return href
    .replace(/^https?:\/\/(?:www\.)?/, '')
    .replace(/#[^]*$/, '')
    .replace(/\/$/, '');
}

/** The address as it will be opened, in letters that look like no others; undefined for what can't be opened. */
export function openedHref(address: string): string | undefined {
  return URL.canParse(address.trim()) ? new URL(address.trim()).href : undefined;
}
