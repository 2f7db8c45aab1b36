/** What the find bar of a note looks for, what it found, and which match is the current one. */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { StepMap } from '@milkdown/kit/prose/transform';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { EXTERNAL_SYNC_META } from '@/domain/transaction-meta';
import { currentMotionLevel } from '@/foundation/appearance/motion-level';
import { isNode } from '@/text/note-schema/note-types';
import { foldedSubstringMatches } from '@/text/note-text/case-insensitive-ranges';
import { visibleDocRange } from '../../scroll/visible-range';
import { documentPreviewResult } from '../review/preview/preview-registry';
import { previewSearchHits, searchDocumentPreview, selectPreviewSearchHit } from '../review/preview/preview-search';
import { type DrawnMatches, drawMatches, followChange, NOTHING_DRAWN, type ShownMatches } from './drawn-matches';
import { matchAt, type Matches, type MatchRule, NO_MATCHES, searchDocument } from './matches';
import { revealMatch } from './reveal-match';

export interface FindState extends DrawnMatches {
  readonly open: boolean;
  /** Stays when the bar closes. */
  readonly query: string;
  /** How many matches a preview holds that is read in place of the note; null where the note itself is searched. */
  readonly previewed: number | null;
}

type FindChange =
  | {
      readonly kind: 'open' | 'setQuery';
      readonly query: string;
      readonly matches: Matches;
      readonly previewed: number | null;
      readonly visible: TextRange | null;
    }
  | { readonly kind: 'close' }
  | { readonly kind: 'visible'; readonly visible: TextRange | null }
  | { readonly kind: 'step'; readonly step: number }
  /** Comes with a change of the note: the current match is the next one from this position on. */
  | { readonly kind: 'goOn'; readonly position: number };

export const FIND_KEY = new PluginKey<FindState>('qv-word-search');

export const CLOSED: FindState = { ...NOTHING_DRAWN, open: false, query: '', previewed: null };

export const CURRENT_MATCH = 'qv-ws-current';
const CLASSES = { match: 'qv-ws-match', current: `qv-ws-match ${CURRENT_MATCH}` };

export function findStateOf(state: EditorState): FindState {
  return FIND_KEY.getState(state) ?? CLOSED;
}

export function withFindChange(transaction: Transaction, change: FindChange): Transaction {
  return transaction.setMeta(FIND_KEY, change);
}

export function changeFind(view: EditorView, change: FindChange): void {
  view.dispatch(withFindChange(view.state.tr, change).setMeta('addToHistory', false));
}

/** Looks for the last query again. */
export function openFind(view: EditorView): void {
  search(view, 'open', findStateOf(view.state).query);
}

export function setFindQuery(view: EditorView, query: string): void {
  search(view, 'setQuery', query);
}

function search(view: EditorView, kind: 'open' | 'setQuery', query: string): void {
  const preview = documentPreviewResult(view.dom);
  const previewed = preview && searchDocumentPreview(preview, query).length;
  const matches = preview ? NO_MATCHES : searchDocumentMatches(view.state.doc, query);
  changeFind(view, { kind, query, matches, previewed, visible: visibleDocRange(view) });
}

/** Looks again after a preview came in place of the note, was drawn anew, or went. */
export function followPreview(view: EditorView): void {
  const preview = documentPreviewResult(view.dom);
  const { query, previewed } = findStateOf(view.state);
  if ((preview && previewSearchHits(preview).length) !== previewed) setFindQuery(view, query);
}

/** Clears the matches in the preview of a review, if one is shown. */
export function clearPreviewedMatches(view: EditorView): void {
  const preview = documentPreviewResult(view.dom);
  if (preview) searchDocumentPreview(preview, '');
}

export function matchCount({ matches, previewed }: FindState): number {
  return previewed ?? matches.starts.length;
}

export function searchDocumentMatches(doc: Node, query: string): Matches {
  return query === '' ? NO_MATCHES : searchDocument(doc, matchesOf(query));
}

export function revealCurrentMatch(view: EditorView): void {
  const { matches, currentIndex } = findStateOf(view.state);
  const preview = documentPreviewResult(view.dom);
  if (preview) {
    selectPreviewSearchHit(previewSearchHits(preview), currentIndex);
    return;
  }
  const match = matchAt(matches, currentIndex);
  const behavior = currentMotionLevel() === 'full' ? 'smooth' : 'auto';
  if (match) revealMatch(view, match, CURRENT_MATCH, behavior);
}

export function applyFindChange(transaction: Transaction, before: FindState): FindState {
  const change: FindChange | undefined = transaction.getMeta(FIND_KEY);
  const state = change ? changed(before, change, transaction.doc) : before;
  if (!transaction.docChanged || !state.open || state.query === '' || state.previewed !== null) return state;
  const look = { rule: matchesOf(state.query), classes: CLASSES };
  return { ...state, ...followChange(transaction, state, goesOnAt(transaction, state, change), look) };
}

function changed(state: FindState, change: FindChange, doc: Node): FindState {
  const draw = (shown: Partial<ShownMatches>) => drawMatches(doc, { ...state, ...shown }, CLASSES);
  switch (change.kind) {
    case 'open':
    case 'setQuery': {
      const { kind, query, matches, previewed, visible } = change;
      // The pause in typing can end after the bar was closed.
      if (kind === 'setQuery' && !state.open) return { ...CLOSED, query };
      return { open: true, query, previewed, ...draw({ matches, visible, currentIndex: 0 }) };
    }
    case 'close':
      return { ...CLOSED, query: state.query };
    case 'visible':
      return { ...state, ...draw({ visible: change.visible }) };
    case 'step': {
      const count = matchCount(state);
      return count === 0
        ? state
        : { ...state, ...draw({ currentIndex: (state.currentIndex + change.step + count) % count }) };
    }
    case 'goOn':
      return state;
  }
}

/** An edit by the person leads back to the first match; a fold that opened, repairs and edits made elsewhere don't. */
function goesOnAt(transaction: Transaction, state: FindState, change: FindChange | undefined): number {
  if (change?.kind === 'goOn') return change.position;
  const { mapping } = transaction;
  const isAside =
    transaction.getMeta('appendedTransaction') ||
    transaction.getMeta(EXTERNAL_SYNC_META) ||
    mapping.maps.every((map) => map === StepMap.empty);
  return isAside ? mapping.map(state.matches.starts[state.currentIndex] ?? 0) : 0;
}

/** Text with one format, and whole links to notes whose label holds the query. */
function matchesOf(query: string): MatchRule {
  return (node, position, add) => {
    if (isNode(node, 'wiki_link')) {
      const isFound = foldedSubstringMatches(String(node.attrs.label), query).length > 0;
      if (isFound) add(position, position + node.nodeSize);
    } else if (node.text !== undefined) {
      for (const { start, end } of foldedSubstringMatches(node.text, query)) add(position + start, position + end);
    }
    return true;
  };
}
