/** The suggestion that stands behind the caret. It is drawn there, and is no part of the note. */
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { Suggested } from './autocomplete-events';

interface AtCaret {
  readonly pos: number;
}

export interface Suggestion extends AtCaret, Suggested {
  readonly text: string;
}

/** Null when there is nothing to show. Without a text, one is being made. Each belongs to one document. */
export type Ghost = Suggestion | (AtCaret & { readonly text?: undefined }) | null;

const GHOST_TEXT_KEY = new PluginKey<Ghost>('qv-ghost-text');

export const ghostStatePlugin = $prose(
  () => new Plugin<Ghost>({ key: GHOST_TEXT_KEY, state: { init: () => null, apply: ghostAfter } }),
);

export function ghostOf(state: EditorState): Ghost {
  return GHOST_TEXT_KEY.getState(state) ?? null;
}

export function shownSuggestion(state: EditorState): Suggestion | null {
  const ghost = ghostOf(state);
  return ghost?.text === undefined ? null : ghost;
}

export function showGhost(view: EditorView, ghost: Ghost): void {
  if (ghost !== ghostOf(view.state)) view.dispatch(view.state.tr.setMeta(GHOST_TEXT_KEY, ghost));
}

function ghostAfter(transaction: Transaction, ghost: Ghost): Ghost {
  const told: Ghost | undefined = transaction.getMeta(GHOST_TEXT_KEY);
  if (told !== undefined || ghost === null) return told ?? null;
  const { selection, docChanged, selectionSet } = transaction;
  if (docChanged) {
    if (ghost.text === undefined) return null;
    return transaction.getMeta('appendedTransaction')
      ? afterRepair(transaction, ghost)
      : afterTyping(transaction, ghost);
  }
  const isAtCaret = selection.empty && selection.head === ghost.pos;
  return selectionSet && !isAtCaret ? null : ghost;
}

/** The rest of a suggestion after its next letters were typed; null after any other change. */
function afterTyping(transaction: Transaction, ghost: Suggestion): Ghost {
  const { before, doc, selection } = transaction;
  const [$old, $new] = [before.resolve(ghost.pos), selection.$head];
  const typed = $new.pos - ghost.pos;
  const isTheOnlyChange =
    selection.empty && $new.start() === $old.start() && doc.content.size - before.content.size === typed;
  if (!isTheOnlyChange || typed < 0 || textAround($old)[1] !== textAround($new)[1]) return null;
  const [textBefore] = textAround($new);
  if (typed === 0 || textBefore.slice(0, textBefore.length - typed) !== textAround($old)[0]) return null;
  const text = ghost.text.slice(typed);
  const isExpected = textBefore.endsWith(ghost.text.slice(0, typed));
  return isExpected && text.trim() !== '' ? { ...ghost, text, pos: $new.pos } : null;
}

/** The editor's own repairs after a letter change no words of its line, such as the empty line that a note ends with. */
function afterRepair({ before, doc, mapping, selection }: Transaction, ghost: Suggestion): Ghost {
  const pos = mapping.map(ghost.pos);
  const [old, now] = [textAround(before.resolve(ghost.pos)), textAround(doc.resolve(pos))];
  const isUntouched = old.every((text, side) => text === now[side]);
  return selection.empty && selection.head === pos && isUntouched ? { ...ghost, pos } : null;
}

function textAround({ parent, parentOffset }: ResolvedPos): readonly [string, string] {
  // A blank at the end of a line is written as one that doesn't break.
  const text = (from: number, to: number) =>
    parent.textBetween(from, to, undefined, '\ufffc').replaceAll('\u00a0', ' ');
  return [text(0, parentOffset), text(parentOffset, parent.content.size)];
}

/** Whether these very words stand in the note now, however they came there. */
export function isTaken({ doc }: EditorState, { pos, text }: Suggestion): boolean {
  const words = text.trimEnd();
  const end = pos + words.length;
  return end <= doc.content.size && doc.textBetween(pos, end).replaceAll('\u00a0', ' ') === words;
}
