/**
 * The request to ask the person what to transcribe at a place in a note. The menu that asks follows the store and shows
 * at `coords`. A transcription that starts while there is an anchor puts its progress, and later its text, at that place.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';

export interface TranscriptionSourceMenuState {
  readonly open: boolean;
  readonly step: 'source';
  readonly kind: string | null;
  readonly file: File | null;
  readonly url: string;
  /** The line of the window that the menu belongs to. */
  readonly coords: { readonly left: number; readonly top: number; readonly bottom: number } | null;
}

export interface TranscriptionSourceAnchor {
  readonly view: EditorView;
  /** Where the caret is now, if it was asked for there: texts that arrive meanwhile move it. */
  readonly pos: number;
}

const CLOSED: TranscriptionSourceMenuState = {
  open: false,
  step: 'source',
  kind: null,
  file: null,
  url: '',
  coords: null,
};

export const useTranscriptionSourceMenu = create<TranscriptionSourceMenuState>(() => CLOSED);

let currentAnchor: TranscriptionSourceAnchor | null = null;

export function transcriptionSourceAnchor(): TranscriptionSourceAnchor | null {
  return currentAnchor;
}

/**
 * Opens the menu at the given position, or where the selection begins; without an editor, near the middle of the
 * window.
 */
export function openTranscriptionSourceMenu(view?: EditorView | null, position?: number | null): void {
  currentAnchor = view ? anchorAt(view, position) : null;
  useTranscriptionSourceMenu.setState({ ...CLOSED, open: true, coords: coordsOf(currentAnchor) ?? middleOfWindow() });
}

/** The anchor holds while `run` itself runs, not until a promise that it gives is settled. */
export function withTranscriptionSourceAnchor<Result>(view: EditorView, pos: number, run: () => Result): Result {
  const previous = currentAnchor;
  currentAnchor = { view, pos };
  try {
    return run();
  } finally {
    currentAnchor = previous;
  }
}

function anchorAt(view: EditorView, position?: number | null): TranscriptionSourceAnchor {
  if (position != null && position !== view.state.selection.from) return { view, pos: position };
  return {
    view,
    get pos() {
      return view.state.selection.from;
    },
  };
}

function coordsOf(anchor: TranscriptionSourceAnchor | null): TranscriptionSourceMenuState['coords'] {
  if (!anchor) return null;
  try {
    anchor.view.focus();
    const { left, top, bottom } = anchor.view.coordsAtPos(anchor.pos);
    return { left, top, bottom };
  } catch {
    // The position is no longer in the note, or the note is closed. The question can still be asked.
    return null;
  }
}

function middleOfWindow() {
  const height = Math.round(window.innerHeight / 3);
  return { left: Math.round(window.innerWidth / 2 - 172), top: height, bottom: height };
}
