/** Makes a paragraph of each line, for texts whose lines come back from a correction without the blank ones between them. */

interface Line {
  readonly text: string;
  /** The line feeds before it. */
  readonly feeds: string;
}

/** Rows of a table and lines of code stay together. */
export function paragraphBreaksFromLines(text: string): string {
  const lines = linesOf(text);
  const rows = tableRowsOf(lines);
  let fence: string | undefined;
  const joined = lines.map((line, index) => {
    const before = lines[index - 1];
    const isRowBelow = before && isNext(line) && rows.has(before) && rows.has(line);
    const feeds = !before || fence || isRowBelow ? line.feeds : '\n\n';
    if (!fence) fence = OPENING_FENCE.exec(line.text)?.[1];
    else if (closes(line.text.trim(), fence)) fence = undefined;
    return feeds + line.text;
  });
  return joined.join('');
}

/** What follows three backticks in the same line can't hold another one, or it is code within a line. */
const OPENING_FENCE = /^\s*(`{3,}(?!`|.*`)|~{3,})/;
/** At least two cells. */
const DELIMITER_ROW = /^\|?[ \t]*:?-{3,}:?[ \t]*(?:\|[ \t]*:?-{3,}:?[ \t]*)+\|?$/;

function linesOf(text: string): Line[] {
  const [first = '', ...rest] = text.split(/(\n+)/);
  const lines = [{ text: first, feeds: '' }];
  for (let index = 0; index < rest.length; index += 2) {
    lines.push({ feeds: rest[index] ?? '', text: rest[index + 1] ?? '' });
  }
  return lines;
}

/** Lines between two bars, and all lines with a bar around a delimiter row. */
function tableRowsOf(lines: readonly Line[]): ReadonlySet<Line> {
  const rows = new Set<Line>();
  let isBelowDelimiter = false;
  lines.forEach((line, index) => {
    const text = line.text.trim();
    const before = lines[index - 1];
    if (before?.text.includes('|') && isNext(line) && DELIMITER_ROW.test(text)) {
      rows.add(before);
      isBelowDelimiter = true;
    } else {
      isBelowDelimiter &&= isNext(line) && text.includes('|');
    }
    if (isBelowDelimiter || /^\|.*\|$/.test(text)) rows.add(line);
  });
  return rows;
}

function isNext({ feeds }: Line): boolean {
  return feeds === '\n';
}

function closes(text: string, fence: string): boolean {
  return text.startsWith(fence) && Array.from(text).every((sign) => sign === fence[0]);
}
