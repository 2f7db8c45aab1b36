/**
 * What a bookmark remembers of its place in a note: the words themselves and a little of what stands around them. A position would
 * be wrong after the next edit; the words are found again also when some of them have changed.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { wholeCharacters } from '@/domain/whole-characters';
import { type FlatText, flattenDocText, textIndexAtDocPos } from '@/text/note-text/flat-text';

export interface BookmarkAnchor {
  readonly quote: string;
  readonly prefix: string;
  readonly suffix: string;
  /** Where the quote began when the bookmark was made. */
  readonly hint: number;
}

const LONGEST_QUOTE = 2_000;
const CONTEXT = 48;

export function createBookmarkAnchor(text: string, start: number, end: number): BookmarkAnchor {
  const hint = Math.min(Math.max(0, start), text.length);
  const quote = wholeCharacters(text.slice(hint, Math.min(end, hint + LONGEST_QUOTE)));
  const quoteEnd = hint + quote.length;
  return {
    quote,
    prefix: wholeCharacters(text.slice(Math.max(0, hint - CONTEXT), hint)),
    suffix: wholeCharacters(text.slice(quoteEnd, quoteEnd + CONTEXT)),
    hint,
  };
}

/** Null when there are no words in the range. */
export function anchorForDocRange(
  document: Node,
  from: number,
  to: number,
  flat: FlatText = flattenDocText(document),
): BookmarkAnchor | null {
  const start = textIndexAtDocPos(flat, from);
  const end = textIndexAtDocPos(flat, Math.max(from, to - 1)) + 1;
  const anchor = createBookmarkAnchor(flat.text, start, end);
  return anchor.quote.trim() === '' ? null : anchor;
}
