/** The list of what a note can link to, while somebody writes behind "[[". The page has one, and it belongs to one editor. */
import { PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';
import type { WikiSuggestItem } from './wiki-services';

export interface WikiSuggestState {
  /** Null while the list is closed. */
  readonly view: EditorView | null;
  /** What stands behind the brackets. */
  readonly query: string;
  /** Where the brackets stand. */
  readonly from: number;
  /** What is listed now, in its order. */
  readonly items: readonly WikiSuggestItem[];
  readonly index: number;
  /** The query that `items` answer; null before the first answer. */
  readonly answered: string | null;
  /** Enter was pressed before the answer came, and picks the first of it. */
  readonly isPickAwaited: boolean;
}

const CLOSED: WikiSuggestState = {
  view: null,
  query: '',
  from: -1,
  items: [],
  index: 0,
  answered: null,
  isPickAwaited: false,
};

export const useWikiSuggest = create<WikiSuggestState>()(() => CLOSED);

export const { getState: getWikiSuggestState, setState: setWikiSuggestState } = useWikiSuggest;

export function closeWikiSuggest(): void {
  if (getWikiSuggestState().view) setWikiSuggestState(CLOSED);
}

/** Where the brackets stand that the person wants no list for, or -1. */
export const WIKI_SUGGEST_KEY = new PluginKey<number>('qv-wikilink-suggest');

/** The list doesn't open again for what stands there, also while the person writes on. */
export function dismissWikiSuggest(view: EditorView): void {
  const { from } = getWikiSuggestState();
  closeWikiSuggest();
  view.dispatch(view.state.tr.setMeta(WIKI_SUGGEST_KEY, from));
}
