/** What the find bar of a note looks for, what it found, and which match is the current one. */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { StepMap } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { isNode } from '@/text/note-schema/note-types';
import { foldedSubstringMatches } from '@/text/note-text/case-insensitive-ranges';
import { visibleDocRange } from '../../scroll/visible-range';
import {
  firstIndexFrom,
  matchAt,
  type Matches,
  type MatchRule,
  NO_MATCHES,
  searchDocument,
  updateMatches,
} from './matches';
import { revealMatch } from './revealMatch';

/**
 * A change makes a new object that shares what stayed the same, so `matches` can be compared by
 * identity. `currentIndex` counts from 0 and is also 0 when nothing was found, so `matchAt` has to
 * tell whether a match stands there.
 */
export interface FindState {
  readonly open: boolean;
  /** Stays when the bar closes. */
  readonly query: string;
  readonly matches: Matches;
  readonly currentIndex: number;
  /** Null when nothing of the note is on the screen. */
  readonly visible: TextRange | null;
}

/**
 * Travels in a transaction to `applyFindChange`. `open` and `setQuery` bring finished matches and
 * the visible range along, because applying a transaction gives no view to measure.
 */
type FindChange =
  | { readonly kind: 'open'; readonly matches: Matches; readonly visible: TextRange | null }
  | { readonly kind: 'close' }
  | {
      readonly kind: 'setQuery';
      readonly query: string;
      readonly matches: Matches;
      readonly visible: TextRange | null;
    }
  | { readonly kind: 'visible'; readonly visible: TextRange | null }
  | { readonly kind: 'step'; readonly step: number }
  /** With a change of the note: the current match is the next one behind this position. */
  | { readonly kind: 'goOn'; readonly position: number };

/**
 * Also labels the change in a transaction's metadata, so a transaction carries at most one: a
 * second `setMeta` overwrites the first.
 */
export const FIND_KEY = new PluginKey<FindState>('qv-word-search');

export const CURRENT_MATCH_CLASS = 'qv-ws-current';

export const CLOSED: FindState = { open: false, query: '', matches: NO_MATCHES, currentIndex: 0, visible: null };

export function findStateOf(state: EditorState): FindState {
  return FIND_KEY.getState(state) ?? CLOSED;
}

/**
 * Can go on a transaction that edits the note, so that the edit and the new current match take
 * effect together.
 */
export function withFindChange(transaction: Transaction, change: FindChange): Transaction {
  return transaction.setMeta(FIND_KEY, change);
}

export function changeFind(view: EditorView, change: FindChange): void {
  view.dispatch(withFindChange(view.state.tr, change).setMeta('addToHistory', false));
}

/** Looks for the last query again. */
export function openFind(view: EditorView): void {
  const matches = searchDocumentMatches(view.state.doc, findStateOf(view.state).query);
  changeFind(view, { kind: 'open', matches, visible: visibleDocRange(view) });
}

/**
 * Starts again at the first match, but doesn't open the bar.
 */
export function setFindQuery(view: EditorView, query: string): void {
  const matches = searchDocumentMatches(view.state.doc, query);
  changeFind(view, { kind: 'setQuery', query, matches, visible: visibleDocRange(view) });
}

/**
 * An empty query is stopped here and in `applyFindChange`, so `matchesOf` gets at least one
 * character.
 */
export function searchDocumentMatches(doc: Node, query: string): Matches {
  return query === '' ? NO_MATCHES : searchDocument(doc, matchesOf(query));
}

export function revealCurrentMatch(view: EditorView): void {
  const { matches, currentIndex } = findStateOf(view.state);
  const match = matchAt(matches, currentIndex);
  if (match) revealMatch(view, match, CURRENT_MATCH_CLASS, 'smooth');
}

/**
 * The change is applied first, then carried over the edit. Matches in a change must therefore
 * belong to the document before the edit, where `updateMatches` starts from.
 */
export function applyFindChange(transaction: Transaction, before: FindState): FindState {
  const change: FindChange | undefined = transaction.getMeta(FIND_KEY);
  const state = change ? changed(before, change) : before;
  if (!transaction.docChanged || state.query === '') return state;
  // While the bar is closed, the first edit drops the matches and later ones return the same
  // state; `openFind` searches anew.
  if (!state.open) return state.matches === NO_MATCHES ? state : { ...state, matches: NO_MATCHES, currentIndex: 0 };

  const { mapping, doc } = transaction;
  const matches = updateMatches(state.matches, transaction.before, doc, matchesOf(state.query));
  // Mapping the borders outwards keeps text that is typed right at either end inside the range.
  const visible = state.visible && { from: mapping.map(state.visible.from, -1), to: mapping.map(state.visible.to, 1) };
  // Behind the last match it goes round to the first: with starts 4 and 9 and position 12,
  // `firstIndexFrom` gives 2, which is no index, so 0 is taken.
  const next = firstIndexFrom(matches, goesOnAt(transaction, state, change));
  return { ...state, matches, visible, currentIndex: next < matches.starts.length ? next : 0 };
}

function changed(state: FindState, change: FindChange): FindState {
  const count = state.matches.starts.length;
  switch (change.kind) {
    case 'open':
      return { ...state, open: true, matches: change.matches, visible: change.visible, currentIndex: 0 };
    case 'close':
      return { ...state, open: false };
    case 'setQuery':
      return { ...state, query: change.query, matches: change.matches, visible: change.visible, currentIndex: 0 };
    case 'visible':
      return { ...state, visible: change.visible };
    case 'step':
      // Adding `count` keeps a step back from going below zero: of 3 matches, index 0 and step -1
      // give (0 - 1 + 3) % 3 = 2, the last one.
      return count === 0 ? state : { ...state, currentIndex: (state.currentIndex + change.step + count) % count };
    // Its position counts in `goesOnAt`, once the matches are up to date.
    case 'goOn':
      return state;
  }
}

/** An edit by the person leads back to the first match; a fold that opened and the editor's own repairs don't. */
function goesOnAt(transaction: Transaction, state: FindState, change: FindChange | undefined): number {
  if (change?.kind === 'goOn') return change.position;
  const { mapping } = transaction;
  // A step that only changes an attribute moves no position and has `StepMap.empty` as its map.
  const isAside = transaction.getMeta('appendedTransaction') || mapping.maps.every((map) => map === StepMap.empty);
  // Following the old start through the edit keeps the same match current even when new matches in
  // front of it raise its index.
  return isAside ? mapping.map(state.matches.starts[state.currentIndex] ?? 0) : 0;
}

/** Text with one format, and whole links to notes whose label holds the query. */
function matchesOf(query: string): MatchRule {
  return (node, position, add) => {
    if (isNode(node, 'wiki_link')) {
      const isFound = foldedSubstringMatches(String(node.attrs.label), query).length > 0;
      // The link is one match however often its label holds the query, so a replacement has to
      // look into the label again.
      if (isFound) add(position, position + node.nodeSize);
    } else if (node.text !== undefined) {
      for (const { start, end } of foldedSubstringMatches(node.text, query)) add(position + start, position + end);
    }
    return true;
  };
}
