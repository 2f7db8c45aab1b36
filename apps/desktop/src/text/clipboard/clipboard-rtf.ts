/** Copied HTML as RTF, for word processors that take no HTML. */
import { imageTextLabel, isBlockElement, isSafeLink } from './clipboard-html';
import { cellsOf, itemMarker } from './clipboard-text';

export function wrapRtfDocument(element: Element): string {
  return `{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0 Arial;}{\\f1 Courier New;}}\\uc1 ${htmlToRtf(element)}}`;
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
  const inner = () => Array.from(node.childNodes, htmlToRtf).join('');
  const format = node.closest('pre') ? undefined : FORMATS.get(node.localName);
  if (format) return `{${format} ${inner()}}`;
  const headingSize = HEADING_SIZES.get(node.localName);
  if (headingSize) return `{\\pard\\b\\fs${headingSize} ${inner()}\\par}`;

  switch (node.localName) {
    case 'br':
      return '\\line ';
    case 'hr':
      return `${PARAGRAPH_END}${'-'.repeat(16)} ${PARAGRAPH_END}`;
    case 'img':
      return escapeRtf(imageTextLabel(node));
    case 'a': {
      const href = node.getAttribute('href') ?? '';
      if (!isSafeLink(href)) return inner();
      return `{\\field{\\*\\fldinst HYPERLINK "${escapeRtf(href.replaceAll('"', '\\"'))}"}{\\fldrslt ${inner()}}}`;
    }
    case 'pre':
      return `{\\pard\\f1 ${inner()}\\par}`;
    case 'blockquote':
      return `{\\pard\\li720 ${asParagraph(inner())}}`;
    case 'ul':
    case 'ol': {
      const isInner = node.parentElement?.localName === 'li';
      return isInner ? `{\\pard\\li${360 * listDepth(node)} ${asParagraph(inner())}}` : asParagraph(inner());
    }
    case 'li':
      return asParagraph(escapeRtf(itemMarker(node)) + inner());
    case 'tr':
      return `${cellsOf(node).map(cellToRtf).join('\\tab ')}${PARAGRAPH_END}`;
    case 'td':
    case 'th':
    case 'table':
    case 'tbody':
    case 'thead':
    case 'tfoot':
      return inner();
    default:
      return isBlockElement(node) ? asParagraph(inner()) : inner();
  }
}

/** How many items the list stands in. */
function listDepth(list: Element): number {
  const item = list.parentElement?.closest('li');
  return item ? 1 + listDepth(item) : 0;
}

/** Ends a paragraph that the last block in it hasn't ended already. */
function asParagraph(rtf: string): string {
  return /(?<!\\)\\par ?\}*$/.test(rtf) ? rtf : rtf + PARAGRAPH_END;
}

/** The paragraphs of a cell stand in the one line of its row. */
function cellToRtf(cell: Element): string {
  return htmlToRtf(cell)
    .replace(/(?<!\\)\\par $/, '')
    .replace(/(?<!\\)\\par /g, ' ');
}

/** Letters outside ASCII are numbers, which RTF wants between -32768 and 32767. */
function escapeRtf(text: string): string {
  return text
    .replace(/[\\{}]/g, '\\$&')
    .replaceAll('\n', '\\line ')
    .replace(/[^ -~]/g, (unit) => {
      const code = unit.charCodeAt(0);
      return `\\u${code > 32_767 ? code - 65_536 : code}?`;
    });
}
