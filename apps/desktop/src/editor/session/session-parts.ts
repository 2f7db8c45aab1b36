/** What those share who open a note, arm it, bring in the host's text and close it. */
import type { Ctx } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { ReadNote } from '../document/note-head';
import type { CrashJournalReplay, JournalHost } from '../journal/contract';
import type { ChangeEmitter } from './change-emitter';
import type { GivenNote } from './given-note';
import type { NoteOpener } from './note-opener';
import type { OfficeBaseline } from './office-baseline';
import type { SessionHandle } from './session-handle';
import type { ShownNote } from './shown-note';

export interface SessionParts {
  /** The framework's services, once the editor is there. */
  readonly ctx: Ctx;
  /** Null before the editor is there and once it is closed. */
  view: EditorView | null;
  /** Null until the first note can be edited. The host keeps it for all notes after. */
  handle: SessionHandle | null;
  /** Joins a text that was changed elsewhere with the note on screen. Null until a note can be edited. */
  bringIn: ((text: ReadNote) => void) | null;
  /** The note on screen. */
  note: ShownNote;
  readonly opener: NoteOpener;
  readonly emitter: ChangeEmitter;
  /** The host's callbacks as they are now. */
  readonly host: () => JournalHost;
  readonly officeBaseline: OfficeBaseline;
  readonly bodyOf: (document: Node) => string;
  /** The whole note text of a document. */
  readonly noteText: (document: Node) => string;
  /** Puts another note in the place of the one on screen; `replay` is what the host gave with that one. */
  takeOver(given: GivenNote, replay: CrashJournalReplay | undefined): void;
  /** Asks anew whether the person may type. */
  refreshEditable(): void;
  /** Reads what nobody needs before a note can be edited. */
  loadEditing(view: EditorView): Promise<unknown>;
}
