/**
 * The editor that a bar or a list belongs to. It is no property of theirs: React reads those while a page is developed, and a
 * handle without an editor throws when it is asked for its view.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { createContext, useContext } from 'react';
import type { NoteFormat } from '../document/note-format';
import type { EditorHandle } from '../handle/editor-handle';

export interface EditorOnScreen {
  readonly handle: EditorHandle;
  /** Null until the editor is there. */
  readonly view: EditorView | null;
  readonly format: NoteFormat;
}

export const EditorContext = createContext<EditorOnScreen | null>(null);

export function useEditor(): EditorOnScreen {
  const editor = useContext(EditorContext);
  if (!editor) throw new Error('A bar or list stands outside an editor.');
  return editor;
}
