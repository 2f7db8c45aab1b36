/**
 * Finds a text in another, be it written in capitals or small. Some letters are longer when they are small ("İ"), so the
 * places that are found are told as they are in the given text.
 */
export interface FoldedMatch {
  readonly start: number;
  readonly end: number;
}

/** Matches don't overlap. One that would begin or end inside a letter of the text is none. */
export function foldedSubstringMatches(text: string, query: string): FoldedMatch[] {
  const wanted = query.toLowerCase();
  if (wanted === '') return [];
  const lower = text.toLowerCase();
  const { folded, offsetOf } = lower.length === text.length ? { folded: lower, offsetOf: Number } : foldLetters(text);

  const matches: FoldedMatch[] = [];
  let at = folded.indexOf(wanted);
  while (at >= 0) {
    const [start, end] = [offsetOf(at), offsetOf(at + wanted.length)];
    const isWhole = start !== undefined && end !== undefined;
    if (isWhole) matches.push({ start, end });
    at = folded.indexOf(wanted, at + (isWhole ? wanted.length : 1));
  }
  return matches;
}

/** `offsetOf` leads from a place between two letters of the folded text to the same place in the given one. */
function foldLetters(text: string) {
  const offsets = new Map([[0, 0]]);
  let folded = '';
  let offset = 0;
  for (const letter of text) {
    folded += letter.toLowerCase();
    offset += letter.length;
    offsets.set(folded.length, offset);
  }
  return { folded, offsetOf: (place: number) => offsets.get(place) };
}
