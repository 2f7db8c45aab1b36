/** What lists and the backend know of a note without reading its text: a preview, its size, and what it links to. */
import { attachmentBlocks, extractContentUrls } from './content-urls';
import { replaceTags } from './html-tags';
import { INTERNAL_REFERENCE_PREFIX } from './internal-reference-prefix';
import { utf8Bytes } from './split-body';

export interface DocumentListing {
  readonly preview: string;
  readonly words: number;
  /** Without tags, in UTF-8. */
  readonly textBytes: number;
  /** Of the files that lie in the text itself. */
  readonly dataBytes: number;
  /** The addresses of all other files and links, each once. */
  readonly refs: readonly string[];
  /** False when there were too many of them. */
  readonly refsComplete: boolean;
  readonly attachments: readonly { readonly url: string; readonly bytes: number }[];
}

export interface NoteReference {
  readonly href: string;
  readonly label: string;
}

export function buildDocumentListing(body: string): DocumentListing {
  const text = replaceTags(body, '').trim();
  const urls = new Set(extractContentUrls(body));
  const { refs, isComplete } = keepRefs([...urls].filter((url) => !isDataUrl(url)));
  const embedded = new Set([...urls].filter(isDataUrl).map((url) => url.replace(/#[^#]*$/, '')));
  return {
    preview: previewOf(body),
    words: countWords(text),
    textBytes: utf8Bytes(text),
    dataBytes: [...embedded].reduce((sum, url) => sum + dataUrlByteSize(url), 0),
    refs: [...refs],
    refsComplete: isComplete,
    attachments: [...attachmentSizes(body)].filter(([url]) => refs.has(url)).map(([url, bytes]) => ({ url, bytes })),
  };
}

/** The size of the file in a data URL; base64 writes three bytes with four characters. */
export function dataUrlByteSize(url: string): number {
  return Math.round((url.length - url.indexOf(',') - 1) * 0.75);
}

export function isDataUrl(url: string): boolean {
  return url.startsWith('data:');
}

const MAX_REF_CHARS = 2_048;
const MAX_REFS = 1_000;
const MAX_REFS_CHARS = 256_000;

function keepRefs(urls: readonly string[]): { refs: ReadonlySet<string>; isComplete: boolean } {
  const refs = new Set<string>();
  let chars = 0;
  for (const url of urls) {
    if (url.length > MAX_REF_CHARS || refs.size === MAX_REFS || chars + url.length > MAX_REFS_CHARS) continue;
    refs.add(url);
    chars += url.length;
  }
  return { refs, isComplete: refs.size === urls.length };
}

function attachmentSizes(body: string): Map<string, number> {
  const sizes = attachmentBlocks(body).map(({ url, size }) => [url, size.trim() ? Number(size) : Number.NaN] as const);
  return new Map(sizes.filter(([url, bytes]) => url && !isDataUrl(url) && Number.isFinite(bytes) && bytes >= 0));
}

function countWords(text: string): number {
  const word = /\S+/g;
  let words = 0;
  while (word.test(text)) words += 1;
  return words;
}

// The preview

const PREVIEW_CHARS = 180;
const FIRST_SLICE_CHARS = 16_384;

/** Reads no more of the text than it takes to fill the preview. */
function previewOf(body: string): string {
  let length = FIRST_SLICE_CHARS;
  let text = readableText(body.slice(0, length));
  while (text.length < PREVIEW_CHARS && length < body.length) {
    length *= 4;
    text = readableText(body.slice(0, length));
  }
  // A character may take two units.
  return Array.from(text.slice(0, 2 * PREVIEW_CHARS))
    .slice(0, PREVIEW_CHARS)
    .join('');
}

/** Pictures and files in the text, also those that its end cuts off. */
const NOT_READABLE = [
  /!\[\[.*?\]\]/gs,
  /!\[[^\]]*\]\([^)]*(?:\)|$)/g,
  /<img\b[^>]*(?:>|$)/gi,
  /data:[\w.+-]+\/[\w.+-]+(?:;[^;,\s]+)*;base64,[a-z\d+/]*={0,2}/gi,
  /[a-z\d+/]{60,}={0,2}/gi,
];
const BASE64_REST = /\S{0,40};base64,[a-z\d+/]*={0,2}/gi;
const CUT_TAG = /<(?:[a-z][\w-]*(?:\s[^<>=]*=[^<>]*)?|\/[\w-]*|!--[^<>]*)$/i;

/** As notes that are stored as HTML write them. */
const CHARACTERS: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&nbsp;': ' ',
  '&#39;': "'",
};

function readableText(slice: string): string {
  const text = NOT_READABLE.reduce((rest, pattern) => rest.replace(pattern, ' '), slice);
  return replaceTags(text.includes(';base64,') ? text.replace(BASE64_REST, ' ') : text, '')
    .replace(CUT_TAG, '')
    .replace(/&(?:amp|lt|gt|quot|nbsp|#39);/g, (written) => CHARACTERS[written] ?? written)
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/\n[ \t]+/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

// Links to other places of the workspace

// Titles are bounded: a bracket that nobody closes would otherwise be followed through a note of any length.
const WIKI_LINK =
  /\[\[(quenvarlis:[^[\]|\r\n]+(?:\|(?:\\.|[^[\]\\\r\n]|\[(?:\\.|[^[\]\\\r\n]){0,2000}\]){0,2000})?|[^[\]\r\n]+)\]\]/g;

/** The targets of a text's wiki links: titles, or entities' tokens. */
export function noteWikiLinkTargets(text: string): string[] {
  if (!text.includes('[[')) return [];
  const line = replaceTags(text, ' ').replace(/\s+/g, ' ');
  return Array.from(line.matchAll(WIKI_LINK), ([, inside = '']) =>
    inside.replace(/(?:\\?\||#)[^]*$/, '').trim(),
  ).filter((target) => target !== '');
}

const REFERENCE = new RegExp(String.raw`\]\((${INTERNAL_REFERENCE_PREFIX}[^)\s]*)`, 'g');
const LABEL_BEFORE = /(?<!!)\[((?:\\.|[^\\\]\n])*)$/;
const MAX_LABEL_CHARS = 2_000;

/** The Markdown links that lead to a place of the workspace. */
export function noteInternalReferences(text: string): NoteReference[] {
  return Array.from(text.matchAll(REFERENCE), ({ index, 1: href = '' }) => {
    const label = LABEL_BEFORE.exec(text.slice(Math.max(0, index - MAX_LABEL_CHARS), index))?.[1];
    return label === undefined ? [] : [{ href, label: label.replace(/\\([\\[\]])/g, '$1') }];
  }).flat();
}
