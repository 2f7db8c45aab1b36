/**
 * Turns HTML into the Markdown of a note. Whatever the editor has a form for comes along: formats that a note stores as
 * tags, alignment, the widths of images, speaker turns. Nothing in the HTML is run or loaded.
 */
import TurndownService from 'turndown';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { type Delimiters, EMPHASIS, STRIKE, STRONG, writeDelimiters } from './delimiters';
import { openingTag } from './html-code';
import { parseHtml, stylesOf } from './parse-html';
import { isEscapedAt, parseWikiLinkSource } from './wiki-links';

/** Converts HTML to Markdown; what can't be converted stays as it is. */
export function htmlFragmentToMarkdown(html: string): string {
  if (isNestedTooDeep(html)) return html.trim();
  try {
    return writeDelimiters(getHtmlConverter().turndown(parseHtml(html.replace(/&nbsp;|&#160;|\u00a0/g, ' '))));
  } catch (error) {
    appendErrorLog('notes.legacyHtml', String(error));
    return html.trim();
  }
}

/** Nobody nests deeper than this, and the converter reads all text again on every level. */
const MOST_NESTED = 100;

/** All but the elements that hold nothing, and those whose end may be left out. */
const NESTING_TAG =
  /<(\/?)(?!(?:p|li|d[dt]|t[dhr]|thead|tbody|tfoot|option|br|hr|img|input|col|wbr|link|meta)\b)[a-z][^<>]*>/gi;

function isNestedTooDeep(html: string): boolean {
  let depth = 0;
  for (const [, slash] of html.matchAll(NESTING_TAG)) {
    depth = slash ? Math.max(depth - 1, 0) : depth + 1;
    if (depth > MOST_NESTED) return true;
  }
  return false;
}

let converter: TurndownService | undefined;

function getHtmlConverter(): TurndownService {
  if (converter) return converter;
  converter = new TurndownService({
    headingStyle: 'atx',
    bulletListMarker: '-',
    codeBlockStyle: 'fenced',
    emDelimiter: '*',
    blankReplacement: () => '',
  });
  converter.escape = escapeText;
  converter.remove(['script', 'style']);
  for (const [name, rule] of Object.entries(RULES)) converter.addRule(name, rule);
  return converter;
}

/** What stands between such dollars is read as it is, escapes included. */
const FORMULA = /(?<![\\$])(\$\$[^$]+\$\$|\$(?![\s$])(?:\\.|[^$\\])*(?<!\s)\$(?!\d))/s;
const INLINE_MARKUP = /[\\*`[\]]|(?<![^\W_])_|_(?![^\W_])|(?<=\S)~|<(?=[a-z/!?]|$)|&(?=#?\w+;)|\$(?=[^$]*\\)/gi;
/** Quotes, list items, headings, and lines that underline a heading or begin a table. */
const LINE_MARKUP = /^(?:>|(?:[-+]|#{1,6})(?= |$)|[-=:|](?=[-=:| ]*$))|(?<=^\d+)[.)](?= |$)/;

/** Text of one line, so that Markdown reads its letters. */
export function escapeText(text: string): string {
  const parts = text.split(FORMULA).map((part, index) => (index % 2 ? part : part.replace(INLINE_MARKUP, '\\$&')));
  return parts.join('').replace(LINE_MARKUP, '\\$&');
}

const RULES: Readonly<Record<string, TurndownService.Rule>> = {
  format: {
    filter: (node) => formatOf(node) !== undefined,
    replacement: (content, node) => {
      const format = formatOf(node);
      const isRepeated = !format || node.parentElement?.closest(format.selector);
      return isRepeated ? content : inFormat(content, node, format.delimiters);
    },
  },
  highlight: {
    filter: 'mark',
    replacement: (content, node) => {
      const color = stylesOf(node).get('background-color');
      return inFormat(content, node, color ? styled('mark', 'background-color', color) : ['<mark>', '</mark>']);
    },
  },
  span: { filter: 'span', replacement: writeSpan },

  textBlock: { filter: ['p', 'div', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6'], replacement: writeTextBlock },
  code: { filter: 'pre', replacement: (_content, node) => writeCode(node) },
  storedBlock: {
    filter: (node) => node.matches('section.qv-transcription-block, div.qv-turn'),
    replacement: (content, { localName, attributes }) => {
      const written = Object.fromEntries(Array.from(attributes, ({ name, value }) => [name, value]));
      return asBlock(`${openingTag(localName, written)}\n\n${content.trim()}\n\n</${localName}>`);
    },
  },
  imageWithWidth: {
    filter: (node) => node.localName === 'img' && widthOfImage(node) !== null,
    replacement: (_content, node) => {
      node.setAttribute('src', `${node.getAttribute('src')}#w=${widthOfImage(node)}`);
      return getHtmlConverter().turndown(node.outerHTML);
    },
  },

  list: { filter: ['ul', 'ol'], replacement: writeList },
  listItem: { filter: 'li', replacement: writeItem },
  task: {
    filter: (node) => node.matches('li input[type="checkbox"]'),
    replacement: (_content, node) => (node.hasAttribute('checked') ? '[x] ' : '[ ] '),
  },

  table: { filter: 'table', replacement: writeTable },
  tableRow: { filter: 'tr', replacement: (content) => `\n|${content}\n` },
  tableCell: {
    filter: ['th', 'td'],
    replacement: (content) => {
      const line = linesOf(content).join('<br>');
      return ` ${line.replace(/\|/g, (pipe, at: number) => (isEscapedAt(line, at) ? pipe : '\\|'))} |`;
    },
  },
};

// Formats

const FORMATS: readonly { readonly selector: string; readonly delimiters: Delimiters }[] = [
  { selector: 'strong, b', delimiters: STRONG },
  { selector: 'em, i', delimiters: EMPHASIS },
  { selector: 's, del, strike', delimiters: STRIKE },
  { selector: 'u, ins', delimiters: ['<u>', '</u>'] },
  { selector: 'sub', delimiters: ['<sub>', '</sub>'] },
  { selector: 'sup', delimiters: ['<sup>', '</sup>'] },
];

function formatOf(node: Element) {
  return FORMATS.find(({ selector }) => node.matches(selector));
}

/** Puts the delimiters around a text; not in code, where they would be letters, nor around whole blocks. */
function inFormat(content: string, node: Element, [opening, closing]: Delimiters): string {
  const isText = content.trim() !== '' && !content.includes('\n\n') && !node.closest('code, pre');
  return isText ? `${opening}${content}${closing}` : content;
}

function writeSpan(content: string, node: HTMLElement): string {
  // A bracket that stood in a text alone could open a tag together with what follows.
  if (node.hasAttribute('data-quenvarlis-pdf-angle')) return node.textContent === '<' ? '&lt;' : '&gt;';
  const link = node.classList.contains('qv-wikilink') ? node.getAttribute('data-wikilink-source') : null;
  if (link && parseWikiLinkSource(link)) return link;
  if (node.matches('.tg-spoiler, .qv-spoiler'))
    return inFormat(content, node, ['<span class="tg-spoiler">', '</span>']);

  const styles = stylesOf(node);
  return ['color', 'font-family', 'font-size'].reduce((text, property) => {
    const value = styles.get(property);
    return value ? inFormat(text, node, styled('span', property, value)) : text;
  }, content);
}

function styled(name: string, property: string, value: string): Delimiters {
  return [openingTag(name, { style: `${property}:${value.replaceAll('"', "'")}` }), `</${name}>`];
}

// Blocks

function asBlock(text: string): string {
  return `\n\n${text}\n\n`;
}

function linesOf(text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '');
}

function writeTextBlock(content: string, node: HTMLElement): string {
  if (content.trim() === '') return asBlock('');
  const level = Number(/^h(\d)$/.exec(node.localName)?.[1] ?? 0);
  const text = level > 0 ? `${'#'.repeat(level)} ${linesOf(content).join(' ')}` : content;
  const align = stylesOf(node).get('text-align') ?? node.getAttribute('align') ?? '';
  if (/^(?:center|right|justify)$/.test(align) && !node.closest('td, th')) {
    return asBlock(`<div data-align="${align}" style="text-align:${align}">\n\n${text.trim()}\n\n</div>`);
  }
  const isTextOfItem = node.parentElement?.localName === 'li' && !node.previousSibling;
  const mayListFollow = !node.nextSibling || /^[uo]l$/i.test(node.nextSibling.nodeName);
  return isTextOfItem && mayListFollow ? `\n${text}\n` : asBlock(text);
}

function writeCode(node: HTMLElement): string {
  for (const lineBreak of Array.from(node.querySelectorAll('br'))) lineBreak.replaceWith('\n');
  const code = node.textContent ?? '';
  const language = /language-(\S+)/.exec(node.firstElementChild?.className ?? '')?.[1] ?? '';
  const fence = '`'.repeat((code.match(/`{3,}/g) ?? []).reduce((most, run) => Math.max(most, run.length + 1), 3));
  return asBlock(`${fence}${language}\n${code.replace(/\n$/, '')}\n${fence}`);
}

const WIDTH = /^\s*(\d{1,5})(?:\.\d+)?(?:px)?\s*$/;

/** The width in pixels that an image is drawn with, or null when its address says it or nothing does. */
function widthOfImage(node: HTMLElement): number | null {
  const width = WIDTH.exec(stylesOf(node).get('width') ?? node.getAttribute('width') ?? '')?.[1];
  const src = node.getAttribute('src');
  return src && !src.includes('#w=') && Number(width) > 0 ? Number(width) : null;
}

// Lists

function writeList(content: string, node: HTMLElement): string {
  const parent = node.parentElement;
  const items = content.trim();
  // Some editors put an inner list beside the item that it belongs to.
  if (parent && /^[uo]l$/.test(parent.localName)) return `\n${indent(items, markerOf(parent))}\n`;
  // Right below a text, a list only begins with an item that has words of its own, and is numbered one if at all.
  const mayFollowText = parent?.localName === 'li' && /^(?:-|1\.) (?!-\s|\d+\.\s)\S/.test(items);
  return mayFollowText ? `\n${items}\n\n` : asBlock(items);
}

function writeItem(content: string, node: HTMLElement): string {
  const list = node.parentElement;
  const marker = markerOf(list);
  // The list itself counts its items.
  if (list?.localName === 'ol') list.setAttribute('start', String(Number.parseInt(marker, 10) + 1));
  const text = content.trim().replace(/^(\[[ x]\])\s+/, '$1 ');
  return `\n${marker}${indent(text, marker).trimStart()}\n`;
}

/** The marker of a list's next item. Markdown knows no negative numbers. */
function markerOf(list: Element | null): string {
  if (list?.localName !== 'ol') return '- ';
  const start = list.getAttribute('start') ?? '';
  return `${/^\d{1,9}$/.test(start) ? start : 1}. `;
}

function indent(text: string, marker: string): string {
  return text.replace(/^(?=.)/gm, ' '.repeat(marker.length));
}

// Tables

/** Markdown drops the cells of a row that is longer than the first, so the first gets as many as any. */
function writeTable(content: string, node: HTMLElement): string {
  const lines = linesOf(content);
  const rows = lines.filter((line) => line.startsWith('|'));
  const [header, ...others] = rows;
  if (!header) return asBlock(content);

  const columns = rows.reduce((most, row) => Math.max(most, cellCount(row)), 1);
  const aligns = Array.from(node.querySelector('tr')?.children ?? [], (cell) => {
    return stylesOf(cell).get('text-align') ?? cell.getAttribute('align') ?? '';
  });
  const borders = Array.from({ length: columns }, (_, index) => ` ${BORDERS.get(aligns[index] ?? '') ?? '---'} |`);
  const table = [header + '  |'.repeat(columns - cellCount(header)), `|${borders.join('')}`, ...others];
  return asBlock([...lines.filter((line) => !line.startsWith('|')), '', ...table].join('\n'));
}

const BORDERS: ReadonlyMap<string, string> = new Map([
  ['left', ':--'],
  ['center', ':-:'],
  ['right', '--:'],
]);

function cellCount(row: string): number {
  return [...row.matchAll(/\|/g)].filter(({ index }) => !isEscapedAt(row, index)).length - 1;
}
