/**
 * Whether a note holds what was written into it. Its transcripts get new ids and summaries of themselves on the way, and
 * its blank space is laid out anew, so neither counts.
 */
export function sameNoteText(a: string, b: string): boolean {
  return a === b || essence(a) === essence(b);
}

/** A text for comparing: without blanks, and without the ids and summaries that transcripts get when a note is stored. */
export function essence(text: string): string {
  return text.replace(/(?<!\s)\s+data-(?:baseline|block-id)=(?:"[^"]*"|'[^']*')/gi, '').replace(/\s+/g, '');
}

export function holdsAllPieces(text: string, pieces: readonly string[]): boolean {
  return pieces.every((piece) => text.includes(piece));
}

const EMPTY_TRANSCRIPT = /<section[^<>"']*(?:(?:"[^"]*"|'[^']*')[^<>"']*)*><\/section>/gi;

/** Whether the source is the remaining text and the pieces, and nothing else. */
export function isExactCut(source: string, remaining: string, pieces: readonly string[]): boolean {
  let rest = essence(source);
  const kept: string[] = [];
  for (const piece of pieces.map(essence)) {
    // They come in the order of the text, so the search never begins anew.
    const at = rest.indexOf(piece);
    if (at < 0) return false;
    kept.push(rest.slice(0, at));
    rest = rest.slice(at + piece.length);
  }
  const left = kept.join('') + rest;
  const expected = essence(remaining);
  return left === expected || withoutEmptyTranscripts(left) === expected;
}

function withoutEmptyTranscripts(text: string): string {
  return text.replace(EMPTY_TRANSCRIPT, (section) => (section.includes('="transcription"') ? '' : section));
}
