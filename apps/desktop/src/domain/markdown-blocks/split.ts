/**
 * Cuts a long Markdown text into pieces that can be parsed one by one and give the same document. It cuts only before
 * headings and, wherever it can't be sure, not at all.
 */
import { blockOpenedBy, type OpenBlock } from '@quenvarlis/connector-core/notes/open-blocks';
import { linesOf } from '@quenvarlis/connector-core/notes/text-lines';
import { VOID_ELEMENTS } from '../void-elements';

const WHOLE_ONLY = [
  // Definitions count for the whole text, also from inside quotes and lists. A label may go over a line break.
  /^[ \t>*+\-\d.)]*\[(?:\\[^]|[^\\\]]){1,999}\]:/m,
  // A code block that begins with its list item also ends with it, whether it is closed or not.
  /^[ \t>]*(?:[*+-]|\d+[.)])[ \t]+(?:`{3}|~{3})/m,
  // Processing instructions, declarations and CDATA.
  /^ {0,3}<(?:\?|!\[CDATA\[|![a-z])/im,
];

/** The pieces joined are the text. Each but the last has at least `maxChars` characters. */
export function splitMarkdownBySize(markdown: string, maxChars = 20_000): string[] {
  if (markdown.length <= maxChars || WHOLE_ONLY.some((pattern) => pattern.test(markdown))) return [markdown];
  const { lines, isCertain } = freeLines(markdown);
  if (!isCertain) return [markdown];
  return cutBefore(markdown, lines, (line) => /^#{1,6}(?:[ \t]|$)/.test(line), maxChars);
}

/** Cuts a text before those of the lines that `mayBegin` accepts, once a piece has `minChars` characters. */
export function cutBefore(
  markdown: string,
  lines: readonly FreeLine[],
  mayBegin: (line: string) => boolean,
  minChars: number,
): string[] {
  const pieces: string[] = [];
  let pieceStart = 0;
  for (const { line, start } of lines) {
    if (start - pieceStart < minChars || !mayBegin(line)) continue;
    pieces.push(markdown.slice(pieceStart, start));
    pieceStart = start;
  }
  return [...pieces, markdown.slice(pieceStart)];
}

export interface FreeLine {
  readonly line: string;
  readonly start: number;
}

interface FreeLines {
  readonly lines: readonly FreeLine[];
  /** False when the lines end where only a parser could tell what is open. */
  readonly isCertain: boolean;
}

/** The lines that follow a blank one while no code, formula or comment is open, and that many HTML elements are. */
export function freeLines(markdown: string, elements = 0): FreeLines {
  const lines: FreeLine[] = [];
  let open: OpenBlock | null = null;
  const counts = new Map<string, number>();
  let depth = 0;
  let afterBlank = false;
  let belowHtml = false;

  for (const { line, start } of linesOf(markdown)) {
    const text = line.replace(/\r$/, '');
    const isBlank = /^[ \t]*$/.test(text);
    if (open?.endsBefore?.(text)) open = null;
    if (open) {
      const closing = open.end?.exec(text);
      if (closing) {
        depth += countElements(text.slice(closing.index), counts);
        open = null;
      } else if (!isBlank && open.doubt?.(text)) {
        return { lines, isCertain: false };
      }
      afterBlank = false;
      continue;
    }
    if (afterBlank && depth === elements) lines.push({ line: text, start });
    open = blockOpenedBy(text);
    // An HTML block goes on to the next blank line, and what seems to open there opens nothing.
    if (open && belowHtml) return { lines, isCertain: false };
    belowHtml = !isBlank && (belowHtml || /^ {0,3}<\/?[a-z]/i.test(text));
    depth += countElements(text, counts);
    if (Number.isNaN(depth)) return { lines: [], isCertain: false };
    afterBlank = isBlank;
  }
  return { lines, isCertain: true };
}

const UNCLOSED = new Set([...VOID_ELEMENTS, 'param']);

/** Escaped characters, code spans and comments come first, because a tag inside them is none. */
const INLINE = /\\.|(?<!`)(`+)(?!`).*?(?<!`)\1(?!`)|<!--.*?(?:-->|$)|<(\/?)([a-z][a-z\d-]*)(?:\s[^<>]*?)?(\/?)>/gi;

/** How many more HTML elements are open behind the line; not a number when it closes one that isn't. */
function countElements(line: string, open: Map<string, number>): number {
  let change = 0;
  for (const [, , closes, written, isEmpty] of line.matchAll(INLINE)) {
    const name = written?.toLowerCase();
    if (!name || isEmpty || UNCLOSED.has(name)) continue;
    const step = closes ? -1 : 1;
    const count = (open.get(name) ?? 0) + step;
    if (count < 0) return Number.NaN;
    open.set(name, count);
    change += step;
  }
  return change;
}
