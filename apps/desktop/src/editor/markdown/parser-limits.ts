/**
 * Texts that the Markdown parser can't take: blocks nested so deep that it runs out of stack, and paragraphs with so many
 * unmatched marks that it would search for minutes. Such a note is shown as plain text and stays as it is.
 */
const DEEPEST_NESTING = 100;
const MOST_MARKS_IN_PARAGRAPH = 20_000;

export function exceedsParserLimits(markdown: string): boolean {
  let fence: string | null = null;
  let marks = 0;
  let openBrackets = 0;
  for (const line of markdown.split(/\r?\n|\r/)) {
    const fenceHere = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/.exec(line)?.[1];
    // Code is taken as it stands, whatever it holds.
    if (fence !== null) {
      if (fenceHere?.startsWith(fence)) fence = null;
      continue;
    }
    if (fenceHere) fence = fenceHere;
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
