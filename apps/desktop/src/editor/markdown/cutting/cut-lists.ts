/**
 * Cuts a piece of a note further, between the items of a long list: to the parser thousands of them are one block. Each
 * piece but the first then begins with the rest of that list (`restLevels`). Lists are cut that begin at the left edge,
 * as far as each line is surely one of their items or inside of one.
 */
import { linesOf } from '@quenvarlis/connector-core/notes/text-lines';
import { type FreeLine, freeLines } from '@/domain/markdown-blocks/split';
import { cutPiece, STANDS_ALONE } from './cut-markdown';
import { asRest } from './own-text';

/** Each piece but the last has at least `minChars` characters. */
export function cutLists(piece: string, minChars: number): string[] {
  return cutPiece(piece, minChars, itemsToCutBefore).map((part, index) => (index > 0 ? asRest(part, 1) : part));
}

interface Item {
  readonly marker: string;
  /** Not a number for a bullet. */
  readonly number: number;
  /** How far the lines below are indented that belong to it. */
  readonly indent: number;
  readonly isEmpty: boolean;
  /** Whether code or HTML may be open in it, which takes the blank lines up to the next item. */
  readonly takesBlanks: boolean;
}

/** Items behind the first one of their list. They begin with the blank lines above them, which make the list loose. */
function itemsToCutBefore(text: string): FreeLine[] {
  // The parser ends a line there, too.
  if (/\r(?!\n)/.test(text)) return [];
  const lines = linesOf(text).map(({ line, start }) => ({ line: line.replace(/(?<![ \t\r])[ \t\r]+$/, ''), start }));
  const starts = listStarts(text, lines);
  const found: FreeLine[] = [];
  let open: Item | null = null;
  let blankStart: number | null = null;
  for (const { line, start } of lines) {
    if (line === '') {
      blankStart ??= start;
      continue;
    }
    const item = itemIn(line);
    if (starts.has(start)) {
      open = item;
    } else if (open && item?.marker === open.marker) {
      const number: number = open.number + 1;
      // Read alone, a list counts on from the number that is written.
      const isCounted = Object.is(item.number, number);
      if (isCounted && !(blankStart !== null && open.takesBlanks)) found.push({ line, start: blankStart ?? start });
      open = { ...item, number };
    } else if (open) {
      open = withLine(open, line, blankStart !== null);
    }
    blankStart = null;
  }
  return found;
}

/** The item with another line of it, or null when the line may be outside. */
function withLine(item: Item, line: string, isBelowBlank: boolean): Item | null {
  if (indentOf(line) < item.indent || (isBelowBlank && item.isEmpty)) return null;
  return { ...item, takesBlanks: item.takesBlanks || TAKES_BLANKS.test(line) };
}

/** Where lists begin while surely no other one is open. */
function listStarts(text: string, lines: readonly FreeLine[]): ReadonlySet<number> {
  const free = new Set([0, ...freeLines(text).lines.map(({ start }) => start)]);
  const starts = new Set<number>();
  let hadItem = false;
  let isBelowText = false;
  for (const { line, start } of lines) {
    const isFree = free.has(start);
    if (isFree && STANDS_ALONE.test(line)) hadItem = false;
    const mayBegin = isFree || (isBelowText && MAY_FOLLOW_TEXT.test(line));
    if (mayBegin && !hadItem && itemIn(line)) starts.add(start);
    hadItem ||= ANY_ITEM.test(line);
    isBelowText = (isFree || isBelowText) && TEXT.test(line);
  }
  return starts;
}

const ITEM = /^(?:[-*+]|(\d{1,9})[.)])(?: {1,4}(?=\S)|$)/;
const ANY_ITEM = /^\s*(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;
const RULE = /^(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,})$/;
const TAKES_BLANKS = /`{3}|~{3}|</;
/** Headings and plain words. */
const TEXT = /^(?:#{1,6} |\p{L})[^<|`$]*$/u;
const MAY_FOLLOW_TEXT = /^(?:[-*+]|1[.)]) /;

function itemIn(line: string): Item | null {
  const [sign, number] = ITEM.exec(line) ?? [];
  if (sign === undefined || RULE.test(line)) return null;
  const isEmpty = sign === line;
  return {
    marker: sign.trimEnd().slice(-1),
    number: Number(number),
    indent: sign.length + (isEmpty ? 1 : 0),
    isEmpty,
    takesBlanks: TAKES_BLANKS.test(line),
  };
}

function indentOf(line: string): number {
  return (/^[ \t]*/.exec(line)?.[0] ?? '').replace(/ {0,3}\t/g, '    ').length;
}
