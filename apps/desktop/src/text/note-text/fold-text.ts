/**
 * A text without capitals, accents and doubled blanks, for finding a passage again that was changed a little. Unlike the
 * form in which a search compares, it knows where each of its characters comes from.
 */
import { addAsOne, emptyDraft, type FlatText, flatTextOf } from './flat-text';

/** Each character leads back to the stretch of the given text that it comes from. */
export function foldTextForMatch(text: string): FlatText {
  const folded = emptyDraft();
  // Asking the text for its end each time would take minutes for a long note.
  let endsWithBlank = false;
  for (let start = 0, end = 0; start < text.length; start = end) {
    const character = String.fromCodePoint(text.codePointAt(start) ?? 0);
    end = start + character.length;
    const added = /\s/.test(character) ? ' ' : foldCharacter(character);
    if (added === ' ' && endsWithBlank) folded.ends[folded.ends.length - 1] = end;
    else addAsOne(folded, added, start, end);
    if (added !== '') endsWithBlank = added === ' ';
  }
  return flatTextOf(folded);
}

function foldCharacter(character: string): string {
  const lower = character.toLowerCase();
  return lower < '\u0080' ? lower : lower.normalize('NFD').replace(/\p{M}/gu, '');
}

/** Folds the text when it is first asked for. */
export function lazyFoldedText(text: string): () => FlatText {
  let folded: FlatText | undefined;
  return () => (folded ??= foldTextForMatch(text));
}
