/**
 * A plugin that repairs or marks the document after a change. It gets the changed ranges, never the whole note to
 * search, and it waits while the person composes a word: a markup change under a composition doubles letters and loses
 * marks on phone keyboards. Our plugins append transactions in no other way.
 */
import type { EditorState, PluginKey, Transaction } from '@milkdown/kit/prose/state';
import { Plugin } from '@milkdown/kit/prose/state';
import { Mapping } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { changedRangesOfTransactions, clampRange } from '../document/changed-ranges';
import { isPersonsEdit } from '../document/edit-origin';
import { isOneWordTyped } from '../document/word-typed';

export interface UpkeepChange {
  /** What changed since the rule last ran, in the document of `state`. */
  readonly ranges: readonly TextRange[];
  readonly transactions: readonly Transaction[];
  readonly state: EditorState;
}

/** Answers the repair, or nothing when all is well. */
export type UpkeepRule = (change: UpkeepChange) => Transaction | null | undefined;

interface UpkeepOptions {
  /**
   * Nearly no rule has anything to say to a letter typed into plain words. This one wants to hear of the first, or of those with
   * which the note is as it says.
   */
  readonly words?: 'first' | ((state: EditorState) => boolean);
}

export function upkeepPlugin(key: PluginKey, rule: UpkeepRule, { words }: UpkeepOptions = {}): Plugin {
  let view: EditorView | null = null;
  /** False while an undo or a text of the host may have left the rule something to mend. */
  let isSettled = words !== 'first';
  let waiting: Pick<UpkeepChange, 'ranges' | 'transactions'> = { ranges: [], transactions: [] };

  const run = (changes: readonly Transaction[], state: EditorState): Transaction | null => {
    const ranges = collectRanges(waiting.ranges, changes, state);
    const transactions = [...waiting.transactions, ...changes];
    isSettled = false;
    if (view?.composing) {
      if (waiting.transactions.length === 0) setTimeout(runWhenComposed, COMPOSITION_CHECK_MS);
      waiting = { ranges, transactions };
      return null;
    }
    waiting = { ranges: [], transactions: [] };
    const repair = rule({ ranges, transactions, state });
    if (repair?.docChanged) return repair.setMeta(key, true);
    isSettled = transactions.every(isPersonsEdit);
    return null;
  };

  const isNoMatter = (transactions: readonly Transaction[], state: EditorState) =>
    isOneWordTyped(transactions) && !(typeof words === 'function' && words(state));

  const runWhenComposed = () => {
    const edit = waiting.transactions.at(-1);
    if (!view || !edit) return;
    if (view.composing) {
      setTimeout(runWhenComposed, COMPOSITION_CHECK_MS);
      return;
    }
    const repair = run([], view.state);
    // Undo takes the repair back together with the edit.
    if (repair) view.dispatch(repair.setMeta('appendedTransaction', edit));
  };

  return new Plugin({
    key,
    view: (editorView) => {
      view = editorView;
      isSettled = words !== 'first';
      return { destroy: () => (view = null) };
    },
    appendTransaction: (transactions, _oldState, newState) => {
      if (isSettled && isNoMatter(transactions, newState)) return null;
      const changes = transactions.filter((transaction) => transaction.docChanged);
      const onlyRepairs = changes.every((transaction) => transaction.getMeta(key) === true);
      return onlyRepairs ? null : run(changes, newState);
    },
  });
}

export const COMPOSITION_CHECK_MS = 50;

/** Resolves when no keyboard is composing a word: it may stand in the very text that is going to change. */
export async function wordTaken(view: EditorView): Promise<void> {
  while (!view.isDestroyed && view.composing) await new Promise((resolve) => setTimeout(resolve, COMPOSITION_CHECK_MS));
}

/** The key of whatever a phone's keyboard or an input method composes. */
export const COMPOSING_KEY = 229;

function collectRanges(
  earlier: readonly TextRange[],
  transactions: readonly Transaction[],
  state: EditorState,
): readonly TextRange[] {
  const changed = changedRangesOfTransactions(transactions, state.doc);
  if (earlier.length === 0) return changed;
  const mapping = new Mapping(transactions.flatMap((transaction) => transaction.mapping.maps));
  const moved = earlier.map(({ from, to }) => clampRange(state.doc, mapping.map(from, -1), mapping.map(to, 1)));
  return mergeRanges([...moved, ...changed]);
}
