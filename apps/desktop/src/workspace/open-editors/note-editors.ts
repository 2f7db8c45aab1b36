/** The editors in which notes are open now, for whoever needs what stands in one at this moment. */
import type { EditorView } from '@milkdown/kit/prose/view';

interface NoteEditor {
  /** Null while it is being built. */
  readonly view: () => EditorView | null;
  /** Saves the note. */
  readonly persist: () => Promise<void>;
}

interface OpenNoteEditor {
  readonly id: string;
  readonly editor: NoteEditor;
}

/** In the order in which they were opened. */
const openNoteEditors = new Set<OpenNoteEditor>();

/** Gives the function that ends it. */
export function registerOpenNoteEditor(id: string, editor: NoteEditor): () => void {
  const open = { id, editor };
  openNoteEditors.add(open);
  return () => openNoteEditors.delete(open);
}

/** Also while the editor is still being built. */
export function isNoteOpen(noteId: string): boolean {
  return [...openNoteEditors].some(({ id }) => id === noteId);
}

/** Undefined for the editor of a task or a card. */
export function noteShownIn(view: EditorView): string | undefined {
  return [...openNoteEditors].find(({ editor }) => editor.view() === view)?.id;
}

interface LiveNoteEditor {
  readonly view: EditorView;
  readonly persist: NoteEditor['persist'];
}

/** The one that was opened last. */
export function findOpenNoteEditor(noteId: string): LiveNoteEditor | null {
  return liveNoteEditors(noteId).at(-1) ?? null;
}

export function liveNoteEditors(noteId: string): LiveNoteEditor[] {
  return [...openNoteEditors].flatMap(({ id, editor }) => {
    const view = id === noteId ? editor.view() : null;
    return view && !view.isDestroyed ? [{ view, persist: editor.persist }] : [];
  });
}
