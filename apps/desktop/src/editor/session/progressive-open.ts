/**
 * Opens a long note piece by piece: its first screen shows at once, and the rest follows while the page stays quick. What
 * comes in is no edit, so no plugin filters it or answers it, nothing is journaled and nothing can be undone. The note
 * must stay read-only until the last piece is there.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { EXTERNAL_SYNC_META } from '@/domain/transaction-meta';
import { editorDocumentJson, editorDocumentOf } from '../journal/document-json';
import { appendPieces, cutNote, readPiece } from '../markdown/cutting/note-pieces';
import { joinSourceRecords, type ReadPiece } from '../markdown/source-record';
import { frameDrawn } from '../document/frame-drawn';
import { nextTask } from '../document/next-task';
import { OFFICE_NOTE_MARKER } from '../schema/office-anchor';

export interface SplitBody {
  /** What the editor opens with. */
  readonly first: string;
  readonly rest: readonly string[];
}

/** Markdown that is still to be read, or blocks that are there. */
export type Piece = string | readonly Node[];

const LONG_NOTE_CHARS = 8_000;
/** Reading one piece is a turn, and so is showing some: neither may be felt. The first ones are all laid out. */
export const PIECE_CHARS = 5_000;
const MOST_PIECES_AT_ONCE = 5;

/** Cuts a long body into pieces; null for a body that opens in one go. */
export function splitForProgressiveOpen(body: string): SplitBody | null {
  if (body.length < LONG_NOTE_CHARS || body.includes(OFFICE_NOTE_MARKER)) return null;
  const [first = '', ...rest] = cutNote(body, PIECE_CHARS);
  return rest.length > 0 ? { first, rest } : null;
}

/**
 * Appends the pieces to the note on screen. False when the editor closed or another text took its place; throws when a
 * piece can't be read.
 */
export async function openDocumentProgressively(
  view: EditorView,
  parse: (markdown: string) => Node,
  rest: readonly Piece[],
  isCurrent: () => boolean,
): Promise<boolean> {
  const goesOn = async () => {
    await nextTask();
    return !view.isDestroyed && isCurrent();
  };
  // The first screen comes before all else.
  await frameDrawn();
  const shown: ReadPiece[] = [{ blocks: view.state.doc.children, levels: 0, isBelowBlank: false }];
  while (shown.length <= rest.length) {
    const pieces: ReadPiece[] = [];
    const next = rest.slice(shown.length - 1, shown.length - 1 + Math.min(shown.length, MOST_PIECES_AT_ONCE));
    for (const piece of next) {
      if (!(await goesOn())) return false;
      const isRead = typeof piece !== 'string';
      pieces.push(isRead ? { blocks: piece, levels: 0, isBelowBlank: false } : readPiece(parse, piece));
    }
    if (!(await goesOn())) return false;
    append(view, pieces);
    shown.push(...pieces);
  }
  if (!(await goesOn())) return false;
  joinSourceRecords(view.state.doc, shown);
  return goesOn();
}

/** `EditorState.apply` without its filters and appended transactions. */
type BareState = EditorState & { applyInner(transaction: Transaction): EditorState };

function append(view: EditorView, pieces: readonly ReadPiece[]): void {
  const { tr, doc } = view.state;
  appendPieces(tr, pieces);
  tr.setMeta(EXTERNAL_SYNC_META, true).setMeta('addToHistory', false);
  view.updateState((view.state as BareState).applyInner(tr));
  // The journal asks for the whole note as soon as it is there; now its JSON is ready.
  const grown = tr.doc.children.slice(doc.childCount - 1);
  editorDocumentJson(editorDocumentOf(doc.copy(Fragment.from(grown))));
}
