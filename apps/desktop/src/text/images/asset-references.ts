/**
 * Finds every address that a text loads something from when it is shown, and tells which of them lie outside the note and
 * the program's own storage: whoever serves those learns that it was opened. When in doubt an address is reported.
 */
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { openingTagsOf } from '../note-text/html-tags';
import { exceedsParserLimits } from '../note-text/parser-limits';
import { parseMarkdownTree, walkMarkdownTree } from '../note-text/markdown-tree';

/** `isMarkdownImage` is false for an address in HTML. */
type OnAssetReference = (url: string, isMarkdownImage: boolean) => void;

export function forEachMarkdownAssetReference(markdown: string, report: OnAssetReference): void {
  if (exceedsParserLimits(markdown)) {
    forEachWrittenAddress(markdown, report);
    return;
  }
  const used = new Set<string>();
  const definitions = new Map<string, string>();
  walkMarkdownTree(parseMarkdownTree(markdown), (node) => {
    if (node.type === 'image') report(node.url, true);
    if (node.type === 'imageReference') used.add(node.identifier);
    if (node.type === 'definition' && !definitions.has(node.identifier)) definitions.set(node.identifier, node.url);
    if (node.type === 'html') forEachHtmlAssetReference(node.value, report);
  });
  for (const identifier of used) {
    const url = definitions.get(identifier);
    if (url !== undefined) report(url, true);
  }
}

/** Reports all that could be the address of a picture, also in code, in a text that no parser takes. */
function forEachWrittenAddress(markdown: string, report: OnAssetReference): void {
  for (const [, url = ''] of markdown.matchAll(/\](?:\(|:)\s*<?([^\s<>)]+)/g)) report(url, true);
  forEachHtmlAssetReference(markdown, report);
}

const LOADED: ReadonlySet<string> = new Set(['src', 'data-src', 'data-url', 'poster', 'background', 'data']);
const LISTS: ReadonlySet<string> = new Set(['srcset', 'data-srcset']);
/** A link is only followed by a click, but these load what theirs names. */
const LOADING_LINKS: ReadonlySet<string> = new Set(['image', 'use', 'feimage', 'link']);

export function forEachHtmlAssetReference(html: string, report: OnAssetReference): void {
  for (const { name: tag, attributes } of openingTagsOf(html)) {
    for (const { name, value: written } of attributes) {
      const value = decodeHtmlEntities(written);
      const isLoadingLink = LOADING_LINKS.has(tag) && /(?:^|:)href$/.test(name);
      if (LOADED.has(name) || isLoadingLink) report(value, false);
      if (LISTS.has(name)) for (const url of urlsOfList(value)) report(url, false);
      if (name === 'style') for (const url of urlsOfStyle(value)) report(url, false);
    }
  }
  for (const [, sheet = ''] of html.matchAll(/<style\b([^]*?)(?:<\/style|$)/gi)) {
    for (const url of urlsOfStyle(sheet)) report(url, false);
  }
}

/** The addresses in a list of picture sizes, each of which has its size behind it. */
function urlsOfList(list: string): string[] {
  return list.split(',').flatMap((candidate) => candidate.trim().split(/\s/, 1).filter(Boolean));
}

function urlsOfStyle(css: string): string[] {
  const urls = css.matchAll(/(?:url\(\s*|@import\s+)(?:"([^"]*)"|'([^']*)'|([^\s"')][^)]*))/gi);
  return Array.from(urls, ([, doubleQuoted, singleQuoted, bare = '']) => doubleQuoted ?? singleQuoted ?? bare.trim());
}

const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['quot', '"'],
  ['apos', "'"],
  ['lt', '<'],
  ['gt', '>'],
  ['colon', ':'],
  ['sol', '/'],
  ['period', '.'],
  ['tab', '\t'],
  ['newline', '\n'],
  ['num', '#'],
  ['quest', '?'],
  ['equals', '='],
]);

/** Reads the references with which an address can be hidden, as loosely as browsers do. */
export function decodeHtmlEntities(text: string): string {
  return text.replace(
    /&(?:#x([\da-f]+)|#(\d+)|([a-z]+));?/gi,
    (written: string, hexadecimal?: string, decimal?: string, name?: string) => {
      if (name) return ENTITIES.get(name.toLowerCase()) ?? written;
      const point = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
      return point >= 1 && point <= 0x10ffff ? String.fromCodePoint(point) : written;
    },
  );
}

const DEEPEST_VALUE = 8;

/** Looks through the texts of any value, such as what a tool is called with. */
export function collectExternalAssetReferences(value: unknown): string[] {
  const found = new Set<string>();
  const search = (part: unknown, depth: number): void => {
    if (typeof part === 'string' && /!\[|</.test(part)) {
      forEachMarkdownAssetReference(part, (written, isMarkdownImage) => {
        const url = cleanAssetUrl(written);
        if (url !== '' && !isInternalAssetReference(url, isMarkdownImage)) found.add(url);
      });
    } else if (typeof part === 'object' && part !== null && depth < DEEPEST_VALUE) {
      for (const inner of Object.values(part)) search(inner, depth + 1);
    }
  };
  search(value, 0);
  return [...found];
}

/** An address as a browser reads it: without line breaks, and without blanks and control characters around it. */
export function cleanAssetUrl(url: string): string {
  return url.replace(/[\t\r\n]/g, '').replace(/^[^!-\uffff]+|(?<![^!-\uffff])[^!-\uffff]+$/g, '');
}

/** Whether somebody elsewhere learns of it when this picture of a note is shown. */
export function isForeignPicture(src: string): boolean {
  return !isInternalAssetReference(cleanAssetUrl(src), true);
}

export function isInternalAssetReference(url: string, isMarkdownImage: boolean): boolean {
  if (/^(?:data:|blob:|quenvarlis-[a-z]+:|qv-vault:|image:\d)/i.test(url) || isStoredFile(url)) return true;
  if (/^[/\\]{2}|[:\\]/.test(url)) return false;
  return isMarkdownImage || !url.includes('&');
}

function isStoredFile(url: string): boolean {
  const [backend, file] = [backendDeploymentUrl() ?? '', url].map((address) =>
    URL.canParse(address) ? new URL(address) : null,
  );
  return file?.protocol === 'https:' && file.host === backend?.host && file.pathname.startsWith('/api/storage/');
}
