/**
 * Who makes a note heard: the session that reads it aloud, or the player of a transcript. There is one reader to a note's
 * view, and a new one ends the one before.
 */
import type { EditorView } from '@milkdown/kit/prose/view';

/** "replaced": another reader took the view. "destroyed": the view is gone. */
export type NoteReaderEnd = 'replaced' | 'destroyed';
type CloseReader = (why: NoteReaderEnd) => void;

const readers = new WeakMap<EditorView, CloseReader>();

export function registerNoteReader(view: EditorView, close: CloseReader): void {
  const before = readers.get(view);
  readers.set(view, close);
  if (before !== close) before?.('replaced');
}

/** Does nothing for a reader that was replaced. */
export function unregisterNoteReader(view: EditorView, close: CloseReader): void {
  if (readers.get(view) === close) readers.delete(view);
}

/** For whoever takes the view down. */
export function destroyNoteReader(view: EditorView): void {
  const close = readers.get(view);
  readers.delete(view);
  close?.('destroyed');
}

export const NOTE_READING_FROM_EVENT = 'qv-note-reading-from';

/** Asks the session that reads this note aloud to begin at a position. */
export function requestNoteReadingFrom({ dom }: EditorView, pos: number): void {
  dom.dispatchEvent(new CustomEvent(NOTE_READING_FROM_EVENT, { bubbles: true, detail: { pos } }));
}
