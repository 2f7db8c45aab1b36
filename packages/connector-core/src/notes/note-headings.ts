/** The headings of a note's text, and the wrappers in which the folded ones are saved. */
import { linesOutside, markupMap, type NoteMarkup } from './note-markup';
import { splitNoteHead } from './note-head';

export interface HeadingLine {
  /** Counted from 0. An underlined heading goes on to `lastLine`. */
  readonly line: number;
  readonly lastLine: number;
  /** Where its first line begins in the text. */
  readonly start: number;
  /** Where its last line ends, before the line feed. */
  readonly lineEnd: number;
  readonly level: number;
  /** Without the signs around it. */
  readonly text: string;
}

const HEADING = /^ {0,3}(#{1,6})(?:[ \t]+(.*))?$/;
const UNDERLINE = /^ {0,3}(?:(=)=*|--*)[ \t]*$/;
/** What begins another block than a paragraph, also right below one. */
const OTHER_BLOCK = /^(?: {0,3}(?:>|[*+-][ \t]|\d{1,9}[.)][ \t]|\|)| {4}| {0,3}\t)/;
const HTML_START = /^ {0,3}<(?:[a-z!?]|\/[a-z])/i;

export function noteHeadings(text: string, markup: NoteMarkup = markupMap(text)): HeadingLine[] {
  const headings: HeadingLine[] = [];
  const bodyStart = splitNoteHead(text).head.length;
  const places = lineNumbers(text);
  let paragraph: { line: number; start: number; texts: string[] } | null = null;
  let isHtml = false;
  /** Below a list item or quote, a line without a sign belongs to it. */
  let isLazy = false;
  let expected = 0;
  for (const { line: written, start, end } of linesOutside(text, markup.blocks)) {
    if (start < bodyStart) continue;
    // A block of code or a table was between.
    if (start !== expected) paragraph = null;
    expected = end;
    const lineEnd = start + written.length;
    const line = written.replace(/\r$/, '');
    const number = places(start);
    if (/^[ \t]*$/.test(line)) {
      paragraph = null;
      isHtml = false;
      isLazy = false;
      continue;
    }
    isHtml ||= HTML_START.test(line) && !paragraph;
    if (isHtml) continue;
    const heading = HEADING.exec(line);
    const underline = paragraph && UNDERLINE.exec(line);
    if (heading) {
      const level = heading[1]?.length ?? 1;
      headings.push({
        line: number,
        lastLine: number,
        start,
        lineEnd,
        level,
        text: withoutClosingSigns(heading[2] ?? ''),
      });
      paragraph = null;
    } else if (paragraph && underline) {
      const { line: first, start: place, texts } = paragraph;
      const level = underline[1] ? 1 : 2;
      headings.push({ line: first, lastLine: number, start: place, lineEnd, level, text: texts.join(' ') });
      paragraph = null;
    } else if (paragraph && !OTHER_BLOCK.test(line)) {
      paragraph.texts.push(line.trim());
    } else if (OTHER_BLOCK.test(line)) {
      paragraph = null;
      isLazy = true;
    } else if (!isLazy) {
      paragraph = { line: number, start, texts: [line.trim()] };
    }
  }
  return headings;
}

/** "C#" keeps its sign, "Plan ##" doesn't. */
function withoutClosingSigns(text: string): string {
  const words = text.trim();
  let end = words.length;
  while (words[end - 1] === '#') end -= 1;
  return end < words.length && /^[ \t]?$/.test(words.slice(Math.max(0, end - 1), end))
    ? words.slice(0, end).trim()
    : words;
}

/** Numbers the lines for places that are asked for in order. */
function lineNumbers(text: string): (place: number) => number {
  let [number, at] = [0, 0];
  return (place) => {
    for (let feed = text.indexOf('\n', at); feed >= 0 && feed < place; feed = text.indexOf('\n', at)) {
      number += 1;
      at = feed + 1;
    }
    return number;
  };
}

export function isFoldWrapperOpen(line: string): boolean {
  return /^<div(?=\s)[^<>]*\sdata-qv-collapsed="true"[^<>]*>$/i.test(line.trim());
}

/** The line of the wrapper in which this heading is folded, or -1. */
export function foldWrapperAbove(lines: readonly string[], headingLine: number): number {
  const above = lines[headingLine - 1];
  if (above === undefined) return -1;
  if (isFoldWrapperOpen(above)) return headingLine - 1;
  return above.trim() === '' && isFoldWrapperOpen(lines[headingLine - 2] ?? '') ? headingLine - 2 : -1;
}

/** Headings are named by their text, whatever its formats and blanks. */
export function headingTextKey(text: string): string {
  return text.replace(/[*_`]/g, '').replace(/\s+/g, ' ').trim().toLowerCase();
}
