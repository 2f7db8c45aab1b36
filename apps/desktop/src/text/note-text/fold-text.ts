/**
 * A text without capitals, accents and doubled blanks, for finding a passage again that was changed a little. Unlike the
 * form in which a search compares, it knows where each of its characters comes from.
 */
import { addAsOne, emptyDraft, type FlatText, flatTextOf } from './flat-text';

/** Each character leads back to the stretch of the given text that it comes from. */
export function foldTextForMatch(text: string): FlatText {
  const folded = emptyDraft();
  for (let start = 0, end = 0; start < text.length; start = end) {
    const character = String.fromCodePoint(text.codePointAt(start) ?? 0);
    end = start + character.length;
    if (!/\s/.test(character)) addAsOne(folded, foldCharacter(character), start, end);
    else if (!folded.text.endsWith(' ')) addAsOne(folded, ' ', start, end);
    else folded.ends[folded.ends.length - 1] = end;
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
