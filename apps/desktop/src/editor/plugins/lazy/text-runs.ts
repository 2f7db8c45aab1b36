/**
 * Where a long text is cut into runs, each of which begins a new line. Code is cut where its lines end, and other text, which
 * flows, between words. Only data without either is cut anywhere.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { RunRule } from './block-runs';

const LONG_TEXT_CHARS = 16_000;
const FLOWING_RUN_CHARS = 4_000;
const LONG_CODE_CHARS = 4_000;
const CODE_RUN_CHARS = 2_000;

/** Letters in a line, as long as nobody knows its width. */
const LETTERS_IN_LINE = 50;
/** What a node weighs besides its letters: the browser looks at each. */
export const NODE_CHARS = 10;

const MANY_TABS = 500;

/** A run ends with a text, for beside another element Chromium loses the caret. */
export const flowingText: RunRule = {
  newSize: FLOWING_RUN_CHARS,
  sizeOf: (node) => NODE_CHARS + textOf(node).length,
  mayEndWith: (node) => node instanceof Text && (/\s$/.test(node.data) || node.length >= FLOWING_RUN_CHARS),
  measure: (slot, nodes) => {
    const text = nodes.map(textOf).join('');
    slot.part.toggle('tabs', text.split('\t').length > MANY_TABS);
    reserveLines(slot, text.length / LETTERS_IN_LINE);
  },
};

export const codeText: RunRule = {
  newSize: CODE_RUN_CHARS,
  isSeamless: true,
  sizeOf: (node) => textOf(node).length,
  mayEndWith: (node) => textOf(node).endsWith('\n') || isInLongLine(node),
  measure: (slot, nodes) => {
    const text = nodes.map(textOf).join('');
    const isLong = nodes.some(isInLongLine) || isInLongLine(nodes[0]?.previousSibling);
    slot.part.toggle('long-line', isLong);
    if (isLong) reserveLines(slot, text.length / LETTERS_IN_LINE);
    // Exactly so many, and not as many as the runs had with which it was drawn together.
    else slot.style.containIntrinsicBlockSize = `${text.split('\n').length - (text.endsWith('\n') ? 1 : 0)}lh`;
  },
};

function isInLongLine(node: ChildNode | null | undefined): boolean {
  const text = node ? textOf(node) : '';
  return text.length - text.lastIndexOf('\n') > CODE_RUN_CHARS;
}

function textOf({ textContent }: ChildNode): string {
  return textContent ?? '';
}

function reserveLines(slot: HTMLElement, lines: number): void {
  slot.style.containIntrinsicBlockSize = `auto ${Math.ceil(lines)}lh`;
}

/** Whether a textblock is drawn in runs. */
export function isLongText({ type, content }: Node): boolean {
  return content.size >= (type.spec.code ? LONG_CODE_CHARS : LONG_TEXT_CHARS);
}

/** A line or word that gets a text of its own on the page, so that a run may end before or behind it. */
export interface Border {
  readonly from: number;
  readonly to: number;
}

/** `before` is what stands before the text without a border. While somebody types, a run may grow to twice its size. */
export function bordersIn(
  text: string,
  isCode: boolean,
  { before, isTyped }: { readonly before: number; readonly isTyped: boolean },
): Border[] {
  const runSize = isCode ? CODE_RUN_CHARS : FLOWING_RUN_CHARS;
  const unit = isCode ? /(?<=\n)[^\n]*\n/g : /(?<=\s)\S+\s+/g;
  const borders: Border[] = [];
  let start = -before;
  while (text.length - start > (isTyped ? 2 : 1) * runSize) {
    const least = Math.max(0, start + runSize);
    unit.lastIndex = least;
    const found = unit.exec(text.slice(0, least + runSize));
    // The next text may have a better place.
    if (!found && text.length < runSize) break;
    const from = found?.index ?? least;
    const to = Math.min(text.length, from + (found?.[0].length ?? SHORT_CHARS));
    if (from >= to) break;
    borders.push({ from, to });
    start = to;
  }
  return borders;
}

const SHORT_CHARS = 20;
