/** What the handle needs of the editor that it commands, and how its commands reach the note. */
import type { DocTextPrefs } from '@host-shared/document-text';
import { parserCtx } from '@milkdown/kit/core';
import type { Ctx } from '@milkdown/kit/ctx';
import { closeHistory } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import type { Command, EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { exceedsParserLimits } from '../markdown/parser-limits';
import type { NoteHead } from '../note-head';

export interface HandlePorts {
  /** The framework's services: parser, schema and commands. */
  readonly ctx: Ctx;
  /** Null once the editor is gone. */
  readonly view: () => EditorView | null;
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
  readonly head: Pick<NoteHead, 'keep' | 'compose'>;
}

/** For commands whose text or format would be lost without a word. */
export function requireView({ view }: HandlePorts): EditorView {
  const live = view();
  if (!live) throw new Error('editor view unavailable');
  return live;
}

/** Null leaves the note as it is. */
export type Change = (state: EditorState) => Transaction | null;

export function apply(view: EditorView | null, change: Change): void {
  const transaction = view && change(view.state);
  if (transaction) view.dispatch(transaction);
}

/** Undo takes the change back alone, however soon another one follows. */
export function applyAsOwnStep(view: EditorView | null, change: Change): void {
  const transaction = view && change(view.state);
  if (!transaction) return;
  view.dispatch(closeHistory(transaction));
  view.dispatch(closeHistory(view.state.tr));
}

export function applyAndFocus(view: EditorView | null, change: Change): void {
  apply(view, change);
  view?.focus();
}

/** What a command of the framework would dispatch. */
export function transactionOf(state: EditorState, command: Command): Transaction | null {
  let made: Transaction | null = null;
  command(state, (transaction) => (made = transaction));
  return made;
}

/** Throws for a text that the parser can't take. */
export function parseMarkdown(ctx: Ctx, markdown: string): Node {
  if (exceedsParserLimits(markdown)) throw new Error('text_unreadable');
  return ctx.get(parserCtx)(markdown);
}
