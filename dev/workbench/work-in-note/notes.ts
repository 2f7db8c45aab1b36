/** The notes of the page, so that what is at work in one finds it again, open or closed. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';

const LINE = 'The beans were sown in May, and the first rows are up.';

const TEXTS = {
  garden: `# Garden\n\n${LINE}\n\nWhat is left to do:\n\n- Water the beds\n- Mend the fence\n`,
  kitchen: '# Kitchen\n\nBread, salt, oil.\n',
  /** Opens slowly enough to type into it before it is there. */
  long: `# Garden\n\n${LINE}\n\n<br />\n\n`.padEnd(2_000_000, `${`${LINE} `.repeat(4)}\n\n`),
};

export type NoteId = keyof typeof TEXTS;
export const NOTE_IDS = Object.keys(TEXTS) as readonly NoteId[];

export const useNotes = create(() => TEXTS);

export function changeNote(id: NoteId, change: (text: string) => string): void {
  useNotes.setState((texts) => ({ [id]: change(texts[id]) }));
}

const views = new Map<NoteId, EditorView>();

export function keepView(id: NoteId, view: EditorView): void {
  views.set(id, view);
}

/** Null while the note is closed. */
export function viewOf(id: NoteId): EditorView | null {
  const view = views.get(id);
  return view && !view.isDestroyed ? view : null;
}
