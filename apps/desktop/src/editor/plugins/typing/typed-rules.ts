/**
 * Runs the rules that make formats and blocks of typed Markdown. The letters come into the note first, and what a rule
 * makes of them is a step of its own: one undo gives them back as they were typed. Rules are for letters that come one by
 * one; what a keyboard or a shortcut writes in one piece stays as it is.
 */
import { inputRulesCtx } from '@milkdown/kit/core';
import { closeHistory, undo } from '@milkdown/kit/prose/history';
import { inputRules } from '@milkdown/kit/prose/inputrules';
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { noteFormatOf } from '../../document/note-format';
import { mayEndFormat } from '../formats/format-input-rules';

/** The letters before the caret as they were typed, while what a rule made of them is the last thing that happened. */
const KEY = new PluginKey<string | null>('qv-typed-rules');

/** Stands behind the rules in the list of plugins, and takes them over: the framework itself runs them in another way. */
export const typedRulesPlugin = $prose((ctx) => {
  const rules = inputRules({ rules: ctx.get(inputRulesCtx) });
  ctx.set(inputRulesCtx, []);

  const run = (view: EditorView, typed: string): boolean => {
    const { selection } = view.state;
    if (!(selection instanceof TextSelection) || !selection.empty || noteFormatOf(view).isTextOnly) return false;
    const { $from } = selection;
    const letters = lettersBefore($from);
    if (!mayEndFormat(letters, $from.nodeAfter?.text ?? '')) return false;
    const dispatch = (transaction: Transaction) => view.dispatch(closeHistory(transaction.setMeta(KEY, letters)));
    const ownView: EditorView = Object.create(view, { dispatch: { value: dispatch } });
    const { pos } = $from;
    return rules.props.handleTextInput?.call(rules, ownView, pos, pos, typed, () => view.state.tr) === true;
  };

  return new Plugin<string | null>({
    key: KEY,
    state: {
      init: () => null,
      apply: (transaction, letters) => {
        const given: string | undefined = transaction.getMeta(KEY);
        if (given !== undefined || transaction.getMeta('appendedTransaction')) return given ?? letters;
        return transaction.docChanged || transaction.selectionSet ? null : letters;
      },
    },
    props: {
      handleTextInput: (view, _from, _to, text, write) => {
        if (view.composing || text.length > 1) return false;
        const isTakenBack = leaveRule(view, text);
        const typed = isTakenBack ? view.state.tr.insertText(text).scrollIntoView() : write();
        const marks = view.state.storedMarks ?? [];
        // Code ends behind its last letter, but who has just begun one goes on with it.
        view.dispatch(marks.some(({ type }) => type.spec.inclusive === false) ? typed.setStoredMarks(marks) : typed);
        if (!IS_LETTER.test(text)) run(view, '');
        return true;
      },
      handleKeyDown: (view, { key }) => {
        if (key === 'Enter') return run(view, '\n');
        return key === 'Backspace' && hasJustRun(view) && undo(view.state, view.dispatch);
      },
      handleDOMEvents: {
        compositionstart: (view) => {
          // Only words are composed.
          leaveRule(view, 'a');
          return false;
        },
        compositionend: (view) => {
          setTimeout(() => !view.isDestroyed && !view.composing && run(view, ''));
          return false;
        },
      },
    },
  });
});

/** What a rule waits for ends with a sign or a blank. */
const IS_LETTER = /^[\p{L}\p{N}]$/u;

function hasJustRun({ state }: EditorView): boolean {
  return lettersOfRule(state) !== null;
}

/** The letters typed for the rule that has just run; null once anything else has happened. */
export function lettersOfRule(state: EditorState): string | null {
  return KEY.getState(state) ?? null;
}

/**
 * Before the next letter: what follows a format is another step for undo. Answers true when the letter shows that there is no
 * format, as in "_name = this._first", and what was typed is back.
 */
function leaveRule(view: EditorView, next: string): boolean {
  const letters = KEY.getState(view.state);
  if (letters == null) return false;
  if (!mayEndFormat(letters, next)) return undo(view.state, view.dispatch);
  view.dispatch(closeHistory(view.state.tr));
  return false;
}

/** The letters before the caret, as many as it takes to judge a delimiter. */
function lettersBefore({ parent, parentOffset }: ResolvedPos): string {
  return parent.textBetween(Math.max(0, parentOffset - 9), parentOffset, '', '\ufffc');
}
