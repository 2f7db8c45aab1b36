/** An empty line between two texts, as this one has them. */
export function gapOf(text: string): string {
  return text.includes('\r\n') ? '\r\n\r\n' : '\n\n';
}

/** Reads from the end only: a pattern would begin anew at each line break of a long gap. */
export function withoutLineBreaksAtEnd(text: string): string {
  let end = text.length;
  while (text[end - 1] === '\n' || text[end - 1] === '\r') end -= 1;
  return text.slice(0, end);
}
