/**
 * What a turn has read of notes. Only who has seen a whole text may write a new one in its place, and only as long as it still is
 * the text that was seen: otherwise the sentence that a person adds meanwhile is gone, or all that stands behind the part that was read.
 */
import { mergeRanges, type TextRange } from '@/domain/text-ranges';

/** A piece of a note's text, in UTF-16 units. */
export interface ReadPiece extends TextRange {
  /** Of the whole text as it is stored, however much of it was read. */
  readonly hash: string;
  /** Of the whole text in the form in which it was read. Infinity where that form lacks something. */
  readonly length: number;
}

export type ReadState =
  | { readonly kind: 'unread' }
  | { readonly kind: 'part' }
  | { readonly kind: 'whole'; readonly hash: string };

export interface TurnReads {
  /** Whatever hands out a note's text, or writes all of it for the turn, tells it here. */
  readonly gave: (noteId: string, piece: ReadPiece) => void;
  readonly stateOf: (noteId: string) => ReadState;
}

export function createTurnReads(): TurnReads {
  /** By note: the pieces of its latest text, apart for each form, which its length tells. */
  const texts = new Map<string, { readonly hash: string; readonly forms: ReadonlyMap<number, readonly TextRange[]> }>();
  return {
    gave(noteId, { hash, length, from, to }) {
      const known = texts.get(noteId);
      // Pieces of two versions make no whole.
      const forms = new Map(known?.hash === hash ? known.forms : []);
      texts.set(noteId, { hash, forms: forms.set(length, mergeRanges([...(forms.get(length) ?? []), { from, to }])) });
    },
    stateOf(noteId) {
      const known = texts.get(noteId);
      if (!known) return { kind: 'unread' };
      const isWhole = [...known.forms].some(([length, read]) => read.some(({ from, to }) => from <= 0 && to >= length));
      return isWhole ? { kind: 'whole', hash: known.hash } : { kind: 'part' };
    },
  };
}

/** For a text that was read before, such as one that a change replaces which waited for the person. */
export function readsOfText(noteId: string, hash: string): TurnReads {
  const reads = createTurnReads();
  reads.gave(noteId, { hash, length: 0, from: 0, to: 0 });
  return reads;
}
