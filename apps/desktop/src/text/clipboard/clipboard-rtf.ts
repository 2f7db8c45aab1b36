/** Copied HTML as RTF, for word processors that take no HTML. */
import { imageTextLabel, isBlockName, isSafeLink } from './clipboard-html';
import { cellsOf, itemMarker } from './clipboard-text';

export function wrapRtfDocument(element: Element): string {
  return rtfDocument(htmlToRtf(element));
}

export function rtfDocument(rtf: string): string {
  return `{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0 Arial;}{\\f1 Courier New;}}\\uc1 ${rtf}}`;
}

/** What formats do to the text between the braces. */
const FORMATS: ReadonlyMap<string, string> = new Map([
  ['strong', '\\b'],
  ['b', '\\b'],
  ['em', '\\i'],
  ['i', '\\i'],
  ['u', '\\ul'],
  ['ins', '\\ul'],
  ['s', '\\strike'],
  ['del', '\\strike'],
  ['sub', '\\sub'],
  ['sup', '\\super'],
  ['code', '\\f1'],
]);

/** Twice the size in points. */
const HEADING_SIZES: ReadonlyMap<string, number> = new Map([
  ['h1', 40],
  ['h2', 34],
  ['h3', 30],
  ['h4', 26],
  ['h5', 24],
  ['h6', 22],
]);

const PARAGRAPH_END = '\\par ';

export function htmlToRtf(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return escapeRtf(node.nodeValue ?? '');
  if (!(node instanceof Element)) return '';
  const name = node.localName;
  if (name === 'hr') return `${PARAGRAPH_END}${'-'.repeat(16)} ${PARAGRAPH_END}`;
  if (name === 'img') return escapeRtf(imageTextLabel(node));
  if (name === 'tr') return rowToRtf(cellsOf(node).map(htmlToRtf));

  const inner = Array.from(node.childNodes, htmlToRtf).join('');
  if (name === 'a') return linkToRtf(node.getAttribute('href') ?? '', inner);
  if (name === 'li') return itemToRtf(itemMarker(node), inner);
  const isInner = (name === 'ul' || name === 'ol') && node.parentElement?.localName === 'li';
  if (isInner) return innerListToRtf(listDepth(node), inner);
  return FORMATS.has(name) && node.closest('pre') ? inner : elementToRtf(name, inner);
}

/** For all elements that are written by their name alone. */
export function elementToRtf(name: string, inner: string): string {
  const format = FORMATS.get(name);
  if (format) return `{${format} ${inner}}`;
  const headingSize = HEADING_SIZES.get(name);
  if (headingSize) return `{\\pard\\b\\fs${headingSize} ${inner}\\par}`;
  switch (name) {
    case 'br':
      return '\\line ';
    case 'pre':
      return `{\\pard\\f1 ${inner}\\par}`;
    case 'blockquote':
      return `{\\pard\\li720 ${asParagraph(inner)}}`;
    case 'td':
    case 'th':
    case 'table':
    case 'tbody':
    case 'thead':
    case 'tfoot':
      return inner;
    default:
      return isBlockName(name) ? asParagraph(inner) : inner;
  }
}

export function linkToRtf(href: string, inner: string): string {
  if (!isSafeLink(href)) return inner;
  return `{\\field{\\*\\fldinst HYPERLINK "${escapeRtf(href.replaceAll('"', '\\"'))}"}{\\fldrslt ${inner}}}`;
}

export function itemToRtf(marker: string, inner: string): string {
  return asParagraph(escapeRtf(marker) + inner);
}

/** A list that stands in so many items. */
export function innerListToRtf(depth: number, inner: string): string {
  return `{\\pard\\li${360 * depth} ${asParagraph(inner)}}`;
}

/** The paragraphs of a cell stand in the one line of its row. */
export function rowToRtf(cells: readonly string[]): string {
  const lines = cells.map((cell) => cell.replace(/(?<!\\)\\par $/, '').replace(/(?<!\\)\\par /g, ' '));
  return `${lines.join('\\tab ')}${PARAGRAPH_END}`;
}

/** How many items the list stands in. */
function listDepth(list: Element): number {
  const item = list.parentElement?.closest('li');
  return item ? 1 + listDepth(item) : 0;
}

/** Ends a paragraph that the last block in it hasn't ended already. */
function asParagraph(rtf: string): string {
  const last = rtf.lastIndexOf('\\par');
  const isEnded = last >= 0 && rtf[last - 1] !== '\\' && /^ ?\}*$/.test(rtf.slice(last + '\\par'.length));
  return isEnded ? rtf : rtf + PARAGRAPH_END;
}

/** Letters outside ASCII are numbers, which RTF wants between -32768 and 32767. */
export function escapeRtf(text: string): string {
  if (!/[^ -[\]-z|~]/.test(text)) return text;
  return text
    .replace(/[\\{}]/g, '\\$&')
    .replaceAll('\n', '\\line ')
    .replace(/[^ -~]/g, (unit) => {
      const code = unit.charCodeAt(0);
      return `\\u${code > 32_767 ? code - 65_536 : code}?`;
    });
}
