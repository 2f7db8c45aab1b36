/** The editor's command surface: the one way in which everything outside the editor reads and changes a note. */
import { redo, undo } from '@milkdown/kit/prose/history';
import type { EditorView } from '@milkdown/kit/prose/view';
import { applyAtCaret, transactionOf } from '../document/changes';
import { type Blocks, blocks } from './blocks';
import { type FormatPresets, formatPresets } from './format-presets';
import { type Formats, formats } from './formats';
import { type Insertion, insertion } from './insertion';
import { type Links, links } from './links';
import { type NoteText, noteText } from './note-text';
import { type HandlePorts, requireView } from './ports';
import { type SelectionCommands, selectionCommands } from './selection';
import { type Tables, tables } from './tables';

/**
 * Once the editor is gone, what reads the note answers as if it were empty, and what would bring a text or a colour into it
 * throws "editor view unavailable".
 */
export interface EditorHandle
  extends NoteText, SelectionCommands, Insertion, Formats, FormatPresets, Blocks, Links, Tables {
  readonly view: EditorView;
  /** Both answer true also when nothing is left to undo or redo. */
  undo(): boolean;
  redo(): boolean;
}

export function createEditorHandle(ports: HandlePorts): EditorHandle {
  const run = (command: typeof undo) => () => {
    applyAtCaret(ports.view(), (state) => transactionOf(state, command));
    return true;
  };
  return {
    get view() {
      return requireView(ports);
    },
    undo: run(undo),
    redo: run(redo),
    ...noteText(ports),
    ...selectionCommands(ports),
    ...insertion(ports),
    ...formats(ports),
    ...formatPresets(ports),
    ...blocks(ports),
    ...links(ports),
    ...tables(ports),
  };
}

/** Null before the editor is there and once it is gone. */
export function getHandleView(handle: EditorHandle | null): EditorView | null {
  try {
    return handle?.view ?? null;
  } catch {
    return null;
  }
}
