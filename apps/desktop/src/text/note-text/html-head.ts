/**
 * Finds the HTML that a text begins with, and converts it. HTML also belongs to Markdown, so a text is only touched when it
 * surely comes from a time or a program that wrote whole notes in HTML.
 */
import { VOID_ELEMENTS } from '@/domain/void-elements';
import { escapeText, htmlFragmentToMarkdown } from './html-converter';

/** Converts the HTML at the start. The Markdown behind it stays as it is. */
export function convertHtmlHead(text: string): string {
  if (!isConvertibleHtmlStart(text)) return text;
  const start = findMarkdownStart(text);
  if (start < 0) return RICH_MEDIA.test(text) || isCutOff(text) ? text : htmlFragmentToMarkdown(text);
  const head = text.slice(0, start);
  if (!isSimpleHtml(head)) return text;
  return [htmlFragmentToMarkdown(head), text.slice(start)].filter((part) => part !== '').join('\n\n');
}

/** Whether a text is HTML from start to end. */
export function isWholeHtmlOrTable(text: string): boolean {
  const isHtml = isConvertibleHtmlStart(text) || (/^\s*<table(?=[\s>])/i.test(text) && !OWN_BLOCK.test(text));
  return isHtml && findMarkdownStart(text) < 0;
}

/** "<p-value" is a word, and no tag. */
const BLOCK_START = /^\s*<(?:p|h[1-6]|ul|ol|section|div|blockquote|pre)(?=[\s/>])/i;
/** How the editor itself stores the layout of a paragraph, and whole blocks, around their Markdown. */
const LAYOUT_START = /^\s*<div\s[^<>]*\bdata-(?:align|indent|spacing)=/i;
const OWN_BLOCK = /data-quenvarlis-block=|data-qv-collapsed=|<!--\s*(?:quenvarlis|qv)-/i;
const RICH_MEDIA = /<(?:video|audio|iframe|svg|object|embed|canvas)\b/i;

function isConvertibleHtmlStart(text: string): boolean {
  return BLOCK_START.test(text) && !LAYOUT_START.test(text) && !OWN_BLOCK.test(text);
}

/** Whether the text ends inside a comment or a tag. What stands there would be dropped. */
function isCutOff(text: string): boolean {
  const isInComment = text.lastIndexOf('<!--') > text.lastIndexOf('-->');
  return isInComment || /<[a-z/]/i.test(text.slice(text.lastIndexOf('>') + 1));
}

const TAG = /<(\/?)([a-z][^\s/<>]*)(?=[\s/>])([^<>]*)>/gi;

// Where Markdown begins

interface OpenElement {
  readonly name: string;
  readonly isAligned: boolean;
}

/** Parsers give up on deeper HTML, too. */
const MOST_NESTED = 512;

/** The place of the first paragraph that is no HTML, or -1. */
function findMarkdownStart(text: string): number {
  const visible = withoutComments(text);
  let open: readonly OpenElement[] = [];
  let start = 0;
  for (const { index, 0: gap } of visible.matchAll(/\n(?:[ \t]*\r?\n)+|$/g)) {
    const paragraph = visible.slice(start, index);
    if (isMarkdown(paragraph, open)) return start;
    open = openBehind(paragraph, open);
    start = index + gap.length;
  }
  return -1;
}

/**
 * Inside of an element only what would be letters in HTML counts as Markdown: there "# Plan" behind an empty line is a
 * heading, and text without any syntax may be an old note's.
 */
function isMarkdown(paragraph: string, open: readonly OpenElement[]): boolean {
  const text = paragraph.replaceAll('&nbsp;', '').trim();
  if (text === '' || open.some(({ name }) => VERBATIM.test(name))) return false;
  if (ADDRESS.test(text)) return true;
  if (text.startsWith('<')) return FORMATTED_TEXT.test(text) && hasSyntax(paragraph);
  return open.every(({ isAligned }) => isAligned) || hasSyntax(paragraph);
}

const VERBATIM = /^(?:pre|script|style|textarea)$/;
/** HTML would take it for a tag, and drop it. */
const ADDRESS = /<(?:\w+:\/\/|[^\s<>]+@)/;
/** A line that begins with such a tag, but doesn't end with it, is a line of text to Markdown, too. */
const FORMATTED_TEXT =
  /^<(?:a|b|code|del|em|i|img|ins|kbd|mark|s|small|span|strong|sub|sup|u)(?=[\s/>])[^<>]*>[ \t]*\S/i;

/** Whether Markdown reads more than letters here: a conversion would put escapes before it. */
function hasSyntax(paragraph: string): boolean {
  const lines = paragraph
    .replace(TAG, '')
    .replace(/&#?\w+;/g, '')
    .split(/\r?\n/);
  return lines.some((line) => /^(?: {4}|\t)\s*\S|\S {2,}$/.test(line) || escapeText(line.trim()) !== line.trim());
}

function openBehind(paragraph: string, before: readonly OpenElement[]): readonly OpenElement[] {
  const open = [...before];
  for (const [, slash, written = '', attributes = ''] of paragraph.matchAll(TAG)) {
    const name = written.toLowerCase();
    if (VOID_ELEMENTS.has(name) || attributes.endsWith('/')) continue;
    const opened = slash ? open.findLastIndex((element) => element.name === name) : -1;
    if (opened >= 0) open.length = opened;
    if (!slash && open.length < MOST_NESTED) open.push({ name, isAligned: /(?:^|\s)align\s*=/i.test(attributes) });
  }
  return open;
}

/** The same text with blanks for its comments, so that every place stays where it is. */
function withoutComments(text: string): string {
  let visible = '';
  let end = 0;
  for (let at = text.indexOf('<!--'); at >= 0; at = text.indexOf('<!--', end)) {
    const close = text.indexOf('-->', at);
    visible += text.slice(end, at);
    end = close < 0 ? text.length : close + 3;
    visible += ' '.repeat(end - at);
  }
  return visible + text.slice(end);
}

// HTML that Markdown can say in full

const NONE: readonly string[] = [];
const SIMPLE_TAGS: ReadonlyMap<string, readonly string[]> = new Map([
  ...'p br h1 h2 h3 h4 h5 h6 ul li strong b em i u mark code pre blockquote hr div span'
    .split(' ')
    .map((name) => [name, NONE] as const),
  ['ol', ['start']],
  ['a', ['href', 'title']],
  ['img', ['src', 'alt', 'title']],
]);

const ATTRIBUTE = /([^\s"'<>/=]+)(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>`]+))?/g;

function isSimpleHtml(html: string): boolean {
  if (openBehind(html, []).length > 0) return false;
  const others = html.replace(TAG, (tag, _slash, name: string, attributes: string) => {
    const allowed = SIMPLE_TAGS.get(name.toLowerCase());
    const isSimple = [...attributes.matchAll(ATTRIBUTE)].every(([, key = '']) => allowed?.includes(key.toLowerCase()));
    return allowed && isSimple ? '' : tag;
  });
  return !/<[a-z/!?]/i.test(others);
}
