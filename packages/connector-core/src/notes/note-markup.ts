/**
 * What in a note's text only has a meaning as a whole: code, tables, tags of HTML, transcripts. Everything that moves text asks
 * here, so one rule holds for all. The text is read once, line by line and without a parser; in doubt a block goes on longer.
 */
import { blockOpenedBy, type OpenBlock } from './open-blocks';
import { linesOf, type TextLine } from './text-lines';

export interface TextSpan {
  readonly start: number;
  readonly end: number;
}

/** Elements that need no end, and comments, have no name. */
export interface MarkupTag extends TextSpan {
  readonly name: string;
  readonly closing: boolean;
}

/** Code is whatever stands there word for word: comments, too. It spans whole lines, without the last line feed. */
export interface MarkupBlock extends TextSpan {
  readonly kind: 'code' | 'table';
}

export interface NoteMarkup {
  readonly tags: readonly MarkupTag[];
  readonly blocks: readonly MarkupBlock[];
  /** Links that stand within a line, with the text that people read and the address, and addresses that stand for themselves. */
  readonly links: readonly TextSpan[];
  /** The text with blanks in place of all code, also of that within a line. Every place is where it was. */
  readonly withoutCode: string;
  /** The code in which the text ends, so that whatever is added there would be read as code. */
  readonly openCode: MarkupBlock | null;
}

export function markupMap(text: string): NoteMarkup {
  const { code, openCode } = codeBlocksOf(text);
  const codeSpans = codeSpansOf(text, code);
  const withoutCode = blanked(text, [...code, ...codeSpans].sort(byStart));
  // A comment is as invisible as a tag.
  const comments = code.filter(({ start }) => /^[ \t>]*<!--/.test(text.slice(start, start + 40)));
  const hidden = comments.map(({ start, end }) => ({ start, end, name: '', closing: false }));
  return {
    tags: hidden.length > 0 ? [...tagsOf(withoutCode), ...hidden].sort(byStart) : tagsOf(withoutCode),
    links: Array.from(withoutCode.matchAll(LINK), ({ index, 0: { length } }) => ({
      start: index,
      end: index + length,
    })),
    blocks: [...code, ...tablesOf(withoutCode)].sort(byStart),
    withoutCode,
    openCode,
  };
}

/** Each part of the pattern ends at the next bracket, so a text full of them is read once. */
const LINK = new RegExp(
  [
    /\[\[(?:\\.|[^\\[\]\n])*(?:\[[^\\[\]\n]*\][^\\[\]\n]*)*\]\]/,
    /\[(?:\\.|[^\\[\]\n])*\](?:\((?:\\.|[^\\()\n])*(?:\([^()\n]*\)[^\\()\n]*)*\)|\[[^\\[\]\n]*\])/,
    /(?:https?:\/\/|www\.)[^\s<>\0]*[^\s<>\0?!.,:;*_~'")]/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gi',
);

const byStart = (a: TextSpan, b: TextSpan) => a.start - b.start;

// Code

/** Where a block begins behind the signs of quotes. What is open ends with its quote. */
interface Opened {
  readonly start: number;
  readonly depth: number;
  readonly block: OpenBlock;
}

function codeBlocksOf(text: string): { readonly code: MarkupBlock[]; readonly openCode: MarkupBlock | null } {
  const code: MarkupBlock[] = [];
  let open: Opened | null = null;
  let lastEnd = 0;
  for (const { line, start } of linesOf(text)) {
    const { depth, rest } = withoutQuote(line.replace(/\r$/, ''));
    const end = start + line.length;
    if (open && (depth < open.depth || open.block.endsBefore?.(rest))) {
      code.push({ start: open.start, end: lastEnd, kind: 'code' });
      open = null;
    }
    if (!open) {
      // A formula is text, which the next empty line ends.
      const block: OpenBlock | null = rest.trimStart().startsWith('$$') ? null : blockOpenedBy(rest);
      if (block) open = { start, depth, block };
    } else if (open.block.end?.test(rest)) {
      code.push({ start: open.start, end, kind: 'code' });
      open = null;
    }
    lastEnd = end;
  }
  if (!open) return { code, openCode: null };
  const last: MarkupBlock = { start: open.start, end: text.length, kind: 'code' };
  // What stands in a quote or a list ends with it.
  return { code: [...code, last], openCode: open.depth === 0 && !open.block.endsBefore ? last : null };
}

function withoutQuote(line: string): { readonly depth: number; readonly rest: string } {
  const signs = /^(?: {0,3}> ?)+/.exec(line)?.[0] ?? '';
  return { depth: signs.replace(/[^>]/g, '').length, rest: line.slice(signs.length) };
}

/** A run of backquotes opens code that the next run of the same length in that line closes. */
function codeSpansOf(text: string, code: readonly TextSpan[]): TextSpan[] {
  const spans: TextSpan[] = [];
  for (const { line, start } of linesOutside(text, code)) {
    const runs = Array.from(line.matchAll(/`+/g), ({ index, 0: run }) => ({ index, length: run.length }));
    const nextOfLength = new Map<number, number>();
    const closings = runs.map(() => -1);
    for (let at = runs.length - 1; at >= 0; at -= 1) {
      const { length } = runs[at] ?? { length: 0 };
      closings[at] = nextOfLength.get(length) ?? -1;
      nextOfLength.set(length, at);
    }
    for (let at = 0; at < runs.length; at += 1) {
      const closing = closings[at] ?? -1;
      const [first, last] = [runs[at], runs[closing]];
      if (!first || !last || line[first.index - 1] === '\\') continue;
      spans.push({ start: start + first.index, end: start + last.index + last.length });
      at = closing;
    }
  }
  return spans;
}

/** The lines that don't begin in one of these. */
export function linesOutside(text: string, spans: readonly TextSpan[]): TextLine[] {
  let next = 0;
  return linesOf(text).filter(({ start }) => {
    while ((spans[next]?.end ?? Infinity) <= start) next += 1;
    const span = spans[next];
    return !span || start < span.start;
  });
}

const BLANK = '\0';

/** The text with these spans blanked, so that no tag reaches across them. */
function blanked(text: string, spans: readonly TextSpan[]): string {
  const parts: string[] = [];
  let end = 0;
  for (const span of spans) {
    parts.push(text.slice(end, span.start), BLANK.repeat(span.end - span.start));
    end = span.end;
  }
  return parts.join('') + text.slice(end);
}

// Tags

const COMMENT_OR_TAG =
  /<!--(?:(?!-->|<!--)[^\0])*-->|<(\/?)([a-z][a-z\d-]*)(?=[\s/>])[^<>"'\0]*(?:(?:"[^"\0]*"|'[^'\0]*')[^<>"'\0]*)*>/gi;
const NEEDS_NO_END = new Set('area base br col embed hr img input link meta param source track wbr'.split(' '));

function tagsOf(text: string): MarkupTag[] {
  const tags: MarkupTag[] = [];
  // Behind the last ">" every "<" would look for one in vain, and no comment ends behind the last "-->".
  const readable = text.slice(0, text.lastIndexOf('>') + 1);
  for (const { index: start, 0: written, 1: slash, 2: name = '' } of readable.matchAll(COMMENT_OR_TAG)) {
    if (text[start - 1] === '\\') continue;
    // Markdown ends a tag at an empty line, but older transcripts have some in their own.
    if (name.toLowerCase() !== 'section' && /\n[ \t\r]*\n/.test(written)) continue;
    const needsNoEnd = written.endsWith('/>') || NEEDS_NO_END.has(name.toLowerCase());
    const tag = { start, end: start + written.length, closing: slash === '/' };
    tags.push({ ...tag, name: needsNoEnd ? '' : name.toLowerCase() });
  }
  return tags;
}

/** Whether the place lies between the first and the last sign of one of these. They are in order, and apart. */
export function isInside(spans: readonly TextSpan[], place: number): boolean {
  const span = spans[countBefore(spans, place) - 1];
  return span !== undefined && place < span.end;
}

/** How many of these begin before the place. They are in order. */
export function countBefore(spans: readonly TextSpan[], place: number): number {
  let [low, high] = [0, spans.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((spans[middle]?.start ?? Infinity) < place) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Whether a range takes no tag without its partner along, and leaves none behind. */
export function isBalanced(tags: readonly MarkupTag[], { start, end }: TextSpan): boolean {
  if (isInside(tags, start) || isInside(tags, end)) return false;
  const open: string[] = [];
  for (let at = countBefore(tags, start); at < tags.length; at += 1) {
    const tag = tags[at];
    if (!tag || tag.start >= end) break;
    if (!tag.name) continue;
    if (!tag.closing) open.push(tag.name);
    else if (open.pop() !== tag.name) return false;
  }
  return open.length === 0;
}

// Tables

const DELIMITER_ROW = /^[ \t>]*\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t\r]*$/;
/** A table ends above a blank line, and above what begins another block. */
const ENDS_TABLE = /^[ \t>]*(?:\r?$|#{1,6}[ \t]|<|(?:[*+-]|\d{1,9}[.)])[ \t])/;

function tablesOf(text: string): MarkupBlock[] {
  const tables: MarkupBlock[] = [];
  let start = -1;
  let last: TextLine | undefined;
  const endAt = (end: number) => {
    if (start >= 0) tables.push({ start, end, kind: 'table' });
    start = -1;
  };
  for (const line of linesOf(text)) {
    if (start >= 0 && ENDS_TABLE.test(line.line)) endAt(last ? last.start + last.line.length : line.start);
    const isDelimiter = start < 0 && last?.line.includes('|') && line.line.includes('|');
    if (isDelimiter && DELIMITER_ROW.test(line.line)) start = last?.start ?? 0;
    last = line;
  }
  endAt(text.length);
  return tables;
}
