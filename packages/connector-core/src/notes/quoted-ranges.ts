/**
 * Finds the passage that two quotes enclose, and says whether it can be taken: without it the rest of the note must mean what it
 * meant, and so must the passage by itself.
 */
import {
  countBefore,
  isBalanced,
  isInside,
  type MarkupBlock,
  type MarkupTag,
  type NoteMarkup,
  type TextSpan,
} from './note-markup';
import { splitNoteHead } from './note-head';
import { crossingLabel } from './reference-labels';

export interface RangeRefusal {
  readonly ok: false;
  readonly code: string;
  readonly message: string;
}

export const refuse = (code: string, message: string): RangeRefusal => ({ ok: false, code, message });
export const crossesMarkup = (message: string) => refuse('crosses_markup', message);

export const overlaps = (a: TextSpan, b: TextSpan) => a.start < b.end && b.start < a.end;

export function locateQuotes(
  text: string,
  tags: readonly MarkupTag[],
  opening: string,
  closing: string,
): TextSpan | RangeRefusal {
  const start = placeOf(text, tags, opening, 0);
  if (start < 0) return refuse('text_not_found', 'The opening quote is not in the note.');
  if (placeOf(text, tags, opening, start + 1) >= 0) {
    return refuse('text_ambiguous', 'The opening quote appears more than once. Quote a longer, unique passage.');
  }
  const last = placeOf(text, tags, closing, start);
  if (last < 0) return refuse('text_not_found', 'The closing quote is not after the opening quote.');
  return { start, end: last + closing.length };
}

/** Where a quote stands outside of tags, or -1. */
function placeOf(text: string, tags: readonly MarkupTag[], quote: string, from: number): number {
  let place = text.indexOf(quote, from);
  while (place >= 0 && (isInside(tags, place) || isInside(tags, place + quote.length))) {
    place = text.indexOf(quote, place + 1);
  }
  return place;
}

/** The signs in front of a line's words: of quotes, headings, lists, tasks and tables. */
const LINE_PREFIX = /^[ \t>]*(?:(?:#{1,6}[ \t]+|(?:[*+-]|\d{1,9}[.)])[ \t]+(?:\[[ xX]\][ \t]+)?))?(?:\|[ \t]*)?$/;

/** Whole lines, where a range leaves nothing of its first and last one but signs. */
export function widenedToLines(text: string, { blocks }: NoteMarkup, quoted: TextSpan): TextSpan {
  const { start, end } = quoted;
  // In code there are no such signs.
  const isInCode = blocks.some((block) => block.kind === 'code' && block.start < start && end < block.end);
  if (isInCode) return quoted;
  const lineStart = text.lastIndexOf('\n', start - 1) + 1;
  const feed = text.indexOf('\n', end);
  const lineEnd = feed < 0 ? text.length : feed;
  const isWhole =
    LINE_PREFIX.test(text.slice(lineStart, start)) && /^[ \t]*\|?[ \t]*\r?$/.test(text.slice(end, lineEnd));
  if (!isWhole) return quoted;
  return { start: lineStart, end: text[lineEnd - 1] === '\r' ? lineEnd - 1 : lineEnd };
}

const HALF_AN_ELEMENT = 'The quotes cut through a block. Quote whole paragraphs or blocks.';
const HALF_A_BLOCK =
  'cut through a table or code block. Include it whole, from its first line to its last, or quote text inside one line of it.';

/** Why the rest of the note, or the part by itself, would mean something else than before. */
export function faultOfCut(text: string, markup: NoteMarkup, range: TextSpan): RangeRefusal | null {
  const { start, end } = range;
  const part = text.slice(start, end);
  if (start < splitNoteHead(text).head.length) return crossesMarkup(FRONT_MATTER);
  if (!isBalanced(markup.tags, range)) return crossesMarkup(HALF_AN_ELEMENT);
  if (cutsBlock(markup.blocks, range, part)) return crossesMarkup(`The quotes ${HALF_A_BLOCK}`);
  const faultOfLines = faultOfBorders(text, range);
  if (faultOfLines) return crossesMarkup(faultOfLines);
  if (isInside(markup.links, start) || isInside(markup.links, end)) {
    return crossesMarkup('The quotes cut through a link. Include it whole.');
  }
  const label = crossingLabel(text, markup, range);
  return label === null
    ? null
    : crossesMarkup(
        `The passage and the rest of the note share ${label}. Include both the place that names it and its text.`,
      );
}

const INDENTED = 'That passage is indented, so it belongs to the text above it. Include that text.';
export const GOES_ON = 'The lines below that passage belong to it. Include them.';
const HALF_A_LINE =
  'The passage begins or ends in the middle of a list item, quote, heading or footnote. Quote whole lines, or text inside one line.';

/** Why the range can't be taken out, or null. In a list or quote a line depends on its neighbours. */
function faultOfBorders(text: string, range: TextSpan): string | null {
  const { start, end } = range;
  const part = text.slice(start, end);
  const lineStart = text.lastIndexOf('\n', start - 1) + 1;
  const isAtLineEnd = endsLine(text, end);
  const isWhole = start === lineStart && isAtLineEnd;
  if (!isWhole && !part.includes('\n')) return null;
  if (isWhole) {
    const indent = indentOf(part);
    const isOutdented = part.split('\n').some((line) => line.trim() !== '' && indentOf(line) < indent);
    if (indent >= 4 || isOutdented) return INDENTED;
  } else {
    const lastLine = text.slice(text.lastIndexOf('\n', end - 1) + 1, end + 1);
    const isHalf = start > lineStart && STARTS_BLOCK.test(text.slice(lineStart, start));
    if (isHalf || (!isAtLineEnd && STARTS_BLOCK.test(lastLine))) return HALF_A_LINE;
  }
  return isAtLineEnd && goesOnBelow(text, range, isWhole) ? GOES_ON : null;
}

function goesOnBelow(text: string, { start, end }: TextSpan, isWhole: boolean): boolean {
  const { line: next, isRightBelow } = lineBelow(text, end);
  if (indentOf(next) >= 4 || (isRightBelow && /^ {0,3}(?:=+|-+)[ \t]*\r?$/.test(next))) return true;
  // The rest of its last paragraph would join what stands above the passage.
  const isCutParagraph = isRightBelow && next.trim() !== '' && /\n[ \t]*\r?\n/.test(text.slice(start, end));
  if (isCutParagraph || (isRightBelow && !isWhole && STARTS_BLOCK.test(next))) return true;
  return indentOf(next) > 0 && LAST_LINE_IN_LIST.test(text.slice(start, end));
}

/** The next line with text. */
export function lineBelow(text: string, end: number): { readonly line: string; readonly isRightBelow: boolean } {
  const gap = /^\r?\n(?:[ \t]*\r?\n)*/.exec(text.slice(end))?.[0] ?? '';
  const [line = ''] = text.slice(end + gap.length, end + gap.length + 1_000).split('\n', 1);
  return { line, isRightBelow: gap.split('\n').length === 2 };
}

const LAST_LINE_IN_LIST = /(?:^|\n)[ \t>]*(?:[*+-]|\d{1,9}[.)])[ \t][^\n]*$/;

/** The indent in columns; one with a tab counts as 4. */
export function indentOf(line: string): number {
  const blanks = /^[ \t]*/.exec(line)?.[0] ?? '';
  return blanks.includes('\t') ? 4 : blanks.length;
}

/** Anything but a paragraph at the left edge. */
const STARTS_BLOCK = /^(?:[ \t>|]|#{1,6}[ \t]|(?:[*+-]|\d{1,9}[.)])[ \t]|\[\^)/;

export const FRONT_MATTER = 'The quotes reach into the front matter of the note. Quote text below it.';

export const endsLine = (text: string, end: number) => end === text.length || /^\r?\n/.test(text.slice(end, end + 2));

/** Within one line of code anything may be taken. The cells of a table only hold together as rows. */
function cutsBlock(blocks: readonly MarkupBlock[], range: TextSpan, part: string): boolean {
  const near = blocks.slice(Math.max(0, countBefore(blocks, range.start) - 1), countBefore(blocks, range.end));
  return near.some((block) => {
    const isWhole = range.start <= block.start && block.end <= range.end;
    const isCut = overlaps(block, range) && !isWhole;
    return isCut && (part.includes('\n') || (block.kind === 'table' && part.includes('|')));
  });
}

export const isGapAbove = (text: string, place: number) =>
  /(?:^|\n)[ \t]*\r?\n$/.test(text.slice(Math.max(0, place - 80), place));
