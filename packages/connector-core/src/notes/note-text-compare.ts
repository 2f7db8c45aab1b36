/**
 * Whether a note holds what was written into it. Its transcripts get new ids and summaries of themselves on the way, and
 * its blank space is laid out anew, so neither counts.
 */
export function sameNoteText(a: string, b: string): boolean {
  return a === b || essence(a) === essence(b);
}

function essence(text: string): string {
  return text.replace(/(?<!\s)\s+data-(?:baseline|block-id)=(?:"[^"]*"|'[^']*')/gi, '').replace(/\s+/g, '');
}
