/**
 * Texts that the editor can't take: blocks nested so deep that the parser runs out of stack, paragraphs with so many
 * unmatched marks that it would search for minutes, and tables whose short rows want thousands of cells more. Such a note
 * is shown as plain text and stays as it is.
 */
import type { Node } from '@milkdown/kit/prose/model';

const DEEPEST_NESTING = 100;
const MOST_MARKS_IN_PARAGRAPH = 20_000;
const MOST_MISSING_CELLS = 10_000;

export function exceedsParserLimits(markdown: string): boolean {
  let fence: string | null = null;
  let signs = NO_SIGNS;
  const countMissingCells = missingCellCounter();
  for (const line of markdown.split(/\r?\n|\r/)) {
    const fenceHere = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/.exec(line)?.[1];
    // Code is taken as it stands, whatever it holds.
    if (fence !== null) {
      if (fenceHere?.startsWith(fence)) fence = null;
      continue;
    }
    if (fenceHere) fence = fenceHere;
    if (countMissingCells(line) > MOST_MISSING_CELLS) return true;
    if (nestingOf(line) > DEEPEST_NESTING) return true;
    if (PARAGRAPH_START.test(line)) signs = NO_SIGNS;
    signs = withSignsOf(line.replace(/\\[*_~[\]]/g, ''), signs);
    if (signs.marks + Math.abs(signs.brackets) > MOST_MARKS_IN_PARAGRAPH) return true;
    if (signs.search > LONGEST_SEARCH || signs.comments > MOST_OPEN_COMMENTS) return true;
  }
  return false;
}

const DEEPEST_DOCUMENT = 300;

/** Documents that no page can show: Chromium runs out of stack. */
export function exceedsViewLimits(document: Node): boolean {
  let level = [document];
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > DEEPEST_DOCUMENT) return true;
    level = level.flatMap((node) => (node.isTextblock ? [] : node.children));
  }
  return false;
}

/** The signs of a paragraph so far. */
interface Signs {
  readonly marks: number;
  /** How many brackets, formats and comments are open. */
  readonly brackets: number;
  readonly formats: number;
  readonly comments: number;
  /** At each closing sign the parser looks through what is open. */
  readonly search: number;
}

const NO_SIGNS: Signs = { marks: 0, brackets: 0, formats: 0, comments: 0, search: 0 };
const LONGEST_SEARCH = 1_000_000;
/** It reads to the paragraph's end from each of them. */
const MOST_OPEN_COMMENTS = 2_000;
/** An empty line, or an item of a list. */
const PARAGRAPH_START = /^(?:[ \t]*$| {0,3}[-*+][ \t]+\S)/;

function withSignsOf(line: string, before: Signs): Signs {
  let { brackets, formats, search } = before;
  for (const [sign, closing] of line.matchAll(/[[\]]|((?<=\S)[*_]+(?!\w))|(?<!\w)[*_]+(?=\S)/g)) {
    if (sign === '[') brackets += 1;
    else if (sign === ']') {
      search += Math.abs(brackets);
      brackets -= 1;
    } else if (closing) {
      search += formats;
      formats = Math.max(0, formats - 1);
    } else formats += 1;
  }
  const marks = before.marks + countOf(line, FORMAT_MARKS);
  const comments = before.comments + countOf(line, /<[!?]/g) - countOf(line, /-->|\?>|\]\]>/g);
  return { marks, brackets, formats, comments, search };
}

/** An underscore inside a word is a letter. */
const FORMAT_MARKS = /[*~`]|(?<!\w)_|_(?!\w)/g;

function countOf(line: string, pattern: RegExp): number {
  return line.match(pattern)?.length ?? 0;
}

/** How many quotes and lists the line begins inside of, counting two blanks of indentation as one. */
function nestingOf(line: string): number {
  if (RULE.test(line)) return 0;
  let markers = 0;
  let blanks = 0;
  for (const [marker = ''] of line.matchAll(/[ \t]|>|[-*+](?=[ \t])|\d{1,9}[.)](?=[ \t])|$|[^]/gy)) {
    if (marker === ' ' || marker === '\t') blanks += marker === ' ' ? 1 : 4;
    else if (/^(?:>|[-*+]$|\d+[.)]$)/.test(marker)) markers += 1;
    else break;
  }
  return markers === 0 ? 0 : markers + Math.max(0, blanks - markers) / 2;
}

/** A horizontal rule may be drawn with any number of dashes or stars. */
const RULE = /^[ \t]*([-*])(?:[ \t]*\1)*[ \t]*$/;

/** Given a text line by line, answers how many cells its tables lack so far: every row becomes as long as the longest. */
function missingCellCounter(): (line: string) => number {
  let above = 0;
  let earlier = 0;
  let missing = 0;
  let table: { columns: number; rows: number; cells: number } | null = null;
  return (line) => {
    const texts = line.includes('|') ? cellTexts(line) : [line];
    if (table && !ENDS_TABLE.test(line)) {
      const filled = 1 + texts.findLastIndex((text) => text.trim() !== '');
      table.columns = Math.max(table.columns, filled);
      table.rows += 1;
      table.cells += Math.max(filled, Math.min(texts.length, table.columns));
      missing = earlier + table.rows * table.columns - table.cells;
    } else {
      earlier = missing;
      const isRule = line.includes('|') && texts.length === above && texts.every((text) => COLUMN_RULE.test(text));
      table = isRule ? { columns: above, rows: 1, cells: above } : null;
    }
    above = texts.length;
    return missing;
  };
}

const ENDS_TABLE = /^[ \t>]*(?:$|#{1,6}[ \t]|[-*+][ \t]|\d{1,9}[.)][ \t]|<|`{3}|~{3})/;
const COLUMN_RULE = /^[ \t]*:?-+:?[ \t]*$/;

/** The texts of a table row's cells; the row may stand in a quote or a list. */
function cellTexts(line: string): string[] {
  const row = line.replace(/\\./g, '  ').replace(/^(?:[ \t>]|[-*+][ \t]|\d{1,9}[.)][ \t])*/, '');
  return row
    .replace(/^\|/, '')
    .replace(/\|[ \t]*$/, '')
    .split('|');
}
