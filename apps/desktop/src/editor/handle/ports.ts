/** What the handle needs of the editor that it commands. */
import type { DocTextPrefs } from '@host-shared/document-text';
import type { Ctx } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { NoteHead } from '../document/note-head';

export interface HandlePorts extends EditorPorts {
  /** The body of a document as it would be stored. */
  readonly bodyOf: (document: Node) => string;
  /** The host isn't told about what `change` does. */
  readonly withoutTelling: (change: () => void) => void;
  readonly prefs: {
    get(): DocTextPrefs;
    /** Also tells the host about the changed note text. */
    set(prefs: DocTextPrefs): void;
  };
  /** Front matter and reading preferences of the note on screen. */
  readonly head: Pick<NoteHead, 'isLocked' | 'read' | 'keep' | 'compose'>;
}

export interface EditorPorts {
  /** The framework's services: parser, schema and commands. */
  readonly ctx: Ctx;
  /** Null once the editor is gone. */
  readonly view: () => EditorView | null;
}

/** For commands whose text or format would be lost without a word. */
export function requireView({ view }: EditorPorts): EditorView {
  const live = view();
  if (!live) throw new Error('editor view unavailable');
  return live;
}
