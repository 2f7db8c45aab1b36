/**
 * What a turn has read of notes. Only who has seen a whole text may write a new one in its place, and only as long as it still is
 * the text that was seen: otherwise the sentence that a person adds meanwhile is gone, or all that stands behind the part that was read.
 */
import { mergeRanges, type TextRange } from '@/domain/text-ranges';

/** A piece of a note's text, in UTF-16 units. */
export interface ReadPiece extends TextRange {
  /** Of the whole text, however much of it was read. */
  readonly hash: string;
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
  const texts = new Map<
    string,
    { readonly hash: string; readonly length: number; readonly read: readonly TextRange[] }
  >();
  return {
    gave(noteId, { hash, length, from, to }) {
      const known = texts.get(noteId);
      // Pieces of two versions make no whole.
      const earlier = known?.hash === hash ? known.read : [];
      texts.set(noteId, { hash, length, read: mergeRanges([...earlier, { from, to }]) });
    },
    stateOf(noteId) {
      const known = texts.get(noteId);
      if (!known) return { kind: 'unread' };
      const isWhole = known.length === 0 || known.read.some(({ from, to }) => from <= 0 && to >= known.length);
      return isWhole ? { kind: 'whole', hash: known.hash } : { kind: 'part' };
    },
  };
}
