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

type ReadState =
  | { readonly kind: 'unread' }
  | { readonly kind: 'part' }
  | { readonly kind: 'whole'; readonly hash: string };

export interface TurnReads {
  /** Whatever hands out a note's text, or writes all of it for the turn, tells it here. */
  readonly gave: (noteId: string, piece: ReadPiece) => void;
  readonly stateOf: (noteId: string) => ReadState;
}

/** The same, with what brought each text. */
export interface ReadLog extends TurnReads {
  /** For the tools that this call runs. */
  readonly during: (callId: string) => TurnReads;
  /** The model no longer has what this call gave it. */
  readonly forget: (callId: string) => void;
}

interface KeptPiece extends ReadPiece {
  readonly callId: string;
}

export function createTurnReads(): ReadLog {
  /** Of each note the pieces of its latest text. */
  const notes = new Map<string, readonly KeptPiece[]>();
  const during = (callId: string): TurnReads => ({
    gave(noteId, piece) {
      // Pieces of two versions make no whole.
      const same = (notes.get(noteId) ?? []).filter(({ hash }) => hash === piece.hash);
      notes.set(noteId, [...same, { ...piece, callId }]);
    },
    stateOf(noteId) {
      const pieces = notes.get(noteId) ?? [];
      const [first] = pieces;
      if (!first) return { kind: 'unread' };
      // Forms of a text, which its length tells apart, make no whole either.
      const isWhole = pieces.some(({ length }) => {
        const read = mergeRanges(pieces.filter((piece) => piece.length === length));
        return read.some(({ from, to }) => from <= 0 && to >= length);
      });
      return isWhole ? { kind: 'whole', hash: first.hash } : { kind: 'part' };
    },
  });
  return {
    ...during(''),
    during,
    forget(forgotten) {
      for (const [noteId, pieces] of notes) {
        notes.set(
          noteId,
          pieces.filter(({ callId }) => callId !== forgotten),
        );
      }
    },
  };
}

/** For a text that was read before, such as one that a change replaces which waited for the person. */
export function readsOfText(noteId: string, hash: string): TurnReads {
  const reads = createTurnReads();
  reads.gave(noteId, { hash, length: 0, from: 0, to: 0 });
  return reads;
}
