/** A text as its lines. Joined again they are the text to the letter. */

export interface Line {
  readonly text: string;
  /** The line breaks behind it, with the empty lines among them. A line of four blanks is one of code. */
  readonly breaks: string;
}

export function linesOf(text: string): Line[] {
  const lines: Line[] = [];
  let start = 0;
  for (const { 0: breaks, index } of text.matchAll(/\r?\n(?:[ \t]{0,3}\r?\n)*/g)) {
    lines.push({ text: text.slice(start, index), breaks });
    start = index + breaks.length;
  }
  return start < text.length ? [...lines, { text: text.slice(start), breaks: '' }] : lines;
}

export const textOfLines = (lines: readonly Line[]): string => lines.map(({ text, breaks }) => text + breaks).join('');
