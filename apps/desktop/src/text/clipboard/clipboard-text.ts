/** Copied HTML as plain text: lists with their signs, the cells of a row between tabs, code with its indentation. */
import { imageTextLabel, isBlockElement, isDoneTask, isTask, taskPrefix } from './clipboard-html';

export function clipboardHtmlToText(container: Element): string {
  return tidyText(textOf(container));
}

/** Ends what `textOf` and the functions below it leave: more blanks and empty lines than anybody wants to read. */
export function tidyText(text: string): string {
  return text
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

export function textOf(node: Node): string {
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
      return rowText(cellsOf(node).map(textOf));
    case 'li':
      return itemText(itemMarker(node), inner());
    case 'td':
    case 'th':
      return inner();
    default:
      return isBlockElement(node) ? blockText(inner()) : inner();
  }
}

export function blockText(inner: string): string {
  return `${inner}\n\n`;
}

export function rowText(cells: readonly string[]): string {
  return `${cells.map((cell) => cell.trim().replace(/\s+/g, ' ')).join('\t')}\n`;
}

export function itemText(marker: string, inner: string): string {
  return `${marker}${inner.trim().replace(/\n+/g, `\n${INDENT}`)}\n`;
}

const INDENT = keepBlanks('  ');

export function cellsOf(row: Element): Element[] {
  return Array.from(row.children).filter(({ localName }) => localName === 'td' || localName === 'th');
}

/** The number or the dash of a list's item, and its box if it is a task. */
export function itemMarker(item: Element): string {
  const list = item.parentElement;
  const number = list?.localName === 'ol' ? numberOf(item, list) : null;
  return markerText(number, isTask(item) ? isDoneTask(item) : null);
}

/** Found again for the next item, so that a long list isn't counted for each. */
const numbers = new WeakMap<Element, number>();

function numberOf(item: Element, list: Element): number {
  const before = item.previousElementSibling;
  const counted = before?.localName === 'li' ? 1 : 0;
  const number = before
    ? (numbers.get(before) ?? numberOf(before, list)) + counted
    : Number(list.getAttribute('start')) || 1;
  numbers.set(item, number);
  return number;
}

/** Null: the list has no numbers, or the item is no task. */
export function markerText(number: number | null, isDone: boolean | null): string {
  return (number === null ? '- ' : `${number}. `) + (isDone === null ? '' : taskPrefix(isDone));
}
