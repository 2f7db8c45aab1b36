/**
 * Offers what a note can link to as soon as somebody writes "[[", and takes the keys for the list. The list is drawn by the
 * editor's component and filled by the screen around it. Only a window has it: the phone's app brings its own.
 */
import { type EditorState, Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { hasModifier } from '@/foundation/shortcuts/bindings';
import { recordDiscoverMoment } from '@/guide/discover-moments';
import { isEscapedAt } from '@/text/note-text/wiki-links';
import { indexAfterKey } from '@/ui/focus';
import { blockAutocompleteWhile } from '../autocomplete/autocomplete-blockers';
import { absorbSpace, pickWikiSuggestItem } from './insert-wiki-link';
import { isLiteral } from './wiki-link-forms';
import { useWikiServices } from './wiki-services';
import {
  closeWikiSuggest,
  dismissWikiSuggest,
  getWikiSuggestState,
  setWikiSuggestState,
  WIKI_SUGGEST_KEY,
} from './wiki-suggest-state';

export function wikiSuggestPlugin(): Plugin<number> {
  return new Plugin<number>({
    key: WIKI_SUGGEST_KEY,
    state: {
      init: () => -1,
      apply: (transaction, dismissed, _before, state) => {
        const given: number | undefined = transaction.getMeta(WIKI_SUGGEST_KEY);
        const place = given ?? (dismissed < 0 ? -1 : transaction.mapping.map(dismissed));
        return place >= 0 && findWikiSuggestTrigger(state)?.from === place ? place : -1;
      },
    },
    props: {
      handleKeyDown: (view, event) => !event.isComposing && !hasModifier(event) && pressInWikiSuggest(view, event.key),
      handleTextInput: (view, from, _to, text) => text === ' ' && absorbSpace(view, from),
    },
    view: (view) => ({
      update: (_view, before) => followTrigger(view, view.state.doc !== before.doc),
      destroy: () => {
        if (getWikiSuggestState().view === view) closeWikiSuggest();
      },
    }),
  });
}

// Both would wait for the same keys.
blockAutocompleteWhile((state) => getWikiSuggestState().view?.state === state);

const withoutSuggest = new WeakSet<EditorView>();

/** For notes whose format knows no links between notes. */
export function setWikiSuggestEnabled(view: EditorView, isEnabled: boolean): void {
  if (isEnabled) withoutSuggest.delete(view);
  else withoutSuggest.add(view);
}

/** The list opens for what is typed alone: where the caret only passes brackets, its keys must lead it on. */
function followTrigger(view: EditorView, isTyped: boolean): void {
  const open = getWikiSuggestState();
  const isOpen = open.view === view;
  if (!isOpen && (!isTyped || !view.hasFocus() || withoutSuggest.has(view))) return;
  const trigger = view.editable ? findWikiSuggestTrigger(view.state) : null;
  if (!trigger) {
    if (isOpen) closeWikiSuggest();
    return;
  }
  const { from, query } = trigger;
  if (!isOpen) {
    if (WIKI_SUGGEST_KEY.getState(view.state) === from || !useWikiServices.getState().wikiSearchProvider) return;
    recordDiscoverMoment('wikilink');
    closeWikiSuggest();
  }
  if (!isOpen || from !== open.from || query !== open.query) {
    setWikiSuggestState({ view, from, query, isPickAwaited: false });
  }
}

// The brackets and what stands behind them

interface WikiSuggestTrigger {
  readonly from: number;
  readonly query: string;
}

const LONGEST_QUERY = 80;

/** Null where the caret stands behind no open brackets, or in code, where a link is only text. */
export function findWikiSuggestTrigger({ doc, selection }: EditorState): WikiSuggestTrigger | null {
  const { $from, empty } = selection;
  const { parent, parentOffset } = $from;
  if (!empty || !parent.isTextblock || parent.type.spec.code === true) return null;
  // A paragraph can be long. What stands right before the brackets tells whether they are escaped.
  const start = Math.max(0, parentOffset - LONGEST_QUERY - 16);
  const before = parent.textBetween(start, parentOffset, '', '\n');
  let at = before.lastIndexOf('[[');
  while (at > 0 && before[at - 1] === '[' && !isEscapedAt(before, at - 1)) at -= 1;
  const query = before.slice(at + 2);
  if (at < 0 || isEscapedAt(before, at) || query.length > LONGEST_QUERY || /\n|\]\]/.test(query)) return null;

  const after = parent.textBetween(parentOffset, parent.content.size, '', '\n');
  const isInLink = /^[^\n]*?(?:(\]\])|\[\[)/.exec(after)?.[1] !== undefined;
  const from = $from.start() + start + at;
  let isText = false;
  doc.nodesBetween(from, $from.pos, ({ marks }) => {
    isText ||= isLiteral(marks);
  });
  return isInLink || isText ? null : { from, query };
}

// Keys

/** Does what a key means for the list that is open in this editor. False for one that the list doesn't take. */
export function pressInWikiSuggest(view: EditorView, key: string): boolean {
  const { view: owner, query, items, index, answered } = getWikiSuggestState();
  if (owner !== view) return false;
  if (key === 'Escape') {
    cancelWikiSuggest(view);
    return true;
  }
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    setWikiSuggestState({ index: items.length > 0 ? (indexAfterKey(key, index, items.length) ?? 0) : 0 });
    return true;
  }
  if (key !== 'Enter' && key !== 'Tab') return false;
  if (answered !== query) {
    // What is listed still answers fewer letters.
    setWikiSuggestState({ isPickAwaited: true });
    return true;
  }
  const item = items[index];
  if (item) pickWikiSuggestItem(view, item);
  return item !== undefined;
}

/** Brackets with nothing behind them go; anything else stays. */
export function cancelWikiSuggest(view: EditorView): void {
  const { from, query } = getWikiSuggestState();
  dismissWikiSuggest(view);
  if (query === '') view.dispatch(view.state.tr.delete(from, from + 2));
  view.focus();
}
