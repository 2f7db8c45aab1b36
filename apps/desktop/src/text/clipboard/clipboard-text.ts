/** Copied HTML as plain text: lists with their signs, the cells of a row between tabs, code with its indentation. */
import { imageTextLabel, isBlockElement, isDoneTask, isTask, taskPrefix } from './clipboard-html';

export function clipboardHtmlToText(container: Element): string {
  return textOf(container)
    .replaceAll('\u00a0', ' ')
    .replace(/(?:(?<![ \t])[ \t]+)?\n[ \t]*/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .replace(/[\ufdd0-\ufdd2]/g, (kept) => KEPT_BLANKS.get(kept) ?? '');
}

/** Blanks that must outlive the tidying: until then characters stand for them that no text holds. */
const KEPT_BLANKS: ReadonlyMap<string, string> = new Map([
  ['\ufdd0', '\n'],
  ['\ufdd1', ' '],
  ['\ufdd2', '\t'],
]);

function keepBlanks(text: string): string {
  return Array.from(KEPT_BLANKS).reduce((kept, [standIn, blank]) => kept.replaceAll(blank, standIn), text);
}

function textOf(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.nodeValue ?? '';
  if (!(node instanceof Element)) return '';
  const inner = () => Array.from(node.childNodes, textOf).join('');
  switch (node.localName) {
    case 'br':
      return '\n';
    case 'hr':
      return '\n\n';
    case 'img':
      return imageTextLabel(node);
    case 'pre':
      return `${keepBlanks(inner())}\n\n`;
    case 'tr':
      return `${cellsOf(node)
        .map((cell) => textOf(cell).trim().replace(/\s+/g, ' '))
        .join('\t')}\n`;
    case 'li':
      return `${itemMarker(node)}${inner()
        .trim()
        .replace(/\n+/g, `\n${keepBlanks('  ')}`)}\n`;
    case 'td':
    case 'th':
      return inner();
    default:
      return isBlockElement(node) ? `${inner()}\n\n` : inner();
  }
}

export function cellsOf(row: Element): Element[] {
  return Array.from(row.children).filter(({ localName }) => localName === 'td' || localName === 'th');
}

/** The number or the dash of a list's item, and its box if it is a task. */
export function itemMarker(item: Element): string {
  const list = item.parentElement;
  const items = Array.from(list?.children ?? []).filter(({ localName }) => localName === 'li');
  const start = Number(list?.getAttribute('start')) || 1;
  const marker = list?.localName === 'ol' ? `${start + items.indexOf(item)}. ` : '- ';
  return isTask(item) ? marker + taskPrefix(isDoneTask(item)) : marker;
}
