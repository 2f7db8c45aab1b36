/** The lines of a text with their places. A carriage return stays at the end of its line. */
export interface TextLine {
  /** Without its line feed. */
  readonly line: string;
  readonly start: number;
  /** Behind the line feed. */
  readonly end: number;
}

export function linesOf(text: string): TextLine[] {
  const lines: TextLine[] = [];
  for (let start = 0; start < text.length;) {
    const feed = text.indexOf('\n', start);
    const end = feed < 0 ? text.length : feed + 1;
    lines.push({ line: text.slice(start, feed < 0 ? end : feed), start, end });
    start = end;
  }
  return lines;
}
