/**
 * Texts that the editor can't take: blocks nested so deep that the parser runs out of stack, paragraphs with so many
 * unmatched marks that it would search for minutes, and tables whose short rows want thousands of cells more. Such a note
 * is shown as plain text and stays as it is.
 */
const DEEPEST_NESTING = 100;
const MOST_MARKS_IN_PARAGRAPH = 20_000;
const MOST_MISSING_CELLS = 10_000;

export function exceedsParserLimits(markdown: string): boolean {
  let fence: string | null = null;
  let marks = 0;
  let openBrackets = 0;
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
    if (line.trim() === '') marks = openBrackets = 0;
    marks += countOf(line, FORMAT_MARKS);
    openBrackets += countOf(line, /\[/g) - countOf(line, /\]/g);
    if (marks + Math.abs(openBrackets) > MOST_MARKS_IN_PARAGRAPH) return true;
  }
  return false;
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

/** Of a row, which may stand in a quote or a list. */
function cellTexts(line: string): string[] {
  const row = line.replace(/\\./g, '  ').replace(/^(?:[ \t>]|[-*+][ \t]|\d{1,9}[.)][ \t])*/, '');
  return row
    .replace(/^\|/, '')
    .replace(/\|[ \t]*$/, '')
    .split('|');
}
