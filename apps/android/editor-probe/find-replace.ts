/** Finds and replaces for the app's own find bar, which says each time what it looks for. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { applyAsOwnStep } from '@/editor/document/changes';
import { drawsOnlyNear } from '@/editor/plugins/find/drawn-matches';
import { allMatches, firstIndexFrom, matchAt, type Matches } from '@/editor/plugins/find/matches';
import { replaceMatches } from '@/editor/plugins/find/replace-matches';
import { revealMatch } from '@/editor/plugins/find/reveal-match';
import { isSameSight, visibleDocRange, watchSight } from '@/editor/scroll/visible-range';
import { sendEditorEvent } from './bridge/events';
import { CURRENT_HIT, drawHits, findTextMatches } from './find-hits';
import { findAndRingOf, setFindAndRing } from './marks/find-ring';

/**
 * Handles one request of the find bar in a fixed order: search, replace, search again, step, draw,
 * reveal and report. The query and current index live in the editor state between requests, which
 * is how a request can leave out its query. While hits are shown, a watcher redraws them as the
 * visible range changes, and each request replaces the watcher of the one before.
 */
export interface FindRequest {
  /** Without one, the last query. */
  readonly query?: string;
  readonly replacement: string;
  /** What is replaced before the step. */
  readonly replace: 'none' | 'current' | 'all';
  /** How many hits to go on; below 0, back. */
  readonly step: number;
}

export function runFindReplace(view: EditorView, request: FindRequest): void {
  const { hits: known } = findAndRingOf(view.state);
  const { query = known?.query ?? '', replacement, replace, step } = request;
  const found = findTextMatches(view.state.doc, query);
  // Only the same query keeps its place; another one starts again at the first hit.
  const current = known?.query === query ? known.currentIndex : 0;
  const replaced = hitsToReplace(found, current, replace);
  const [first] = replaced;
  if (first) applyAsOwnStep(view, ({ tr }) => replaceMatches(tr, replaced, { query, replacement, all: true }));

  // A replacement shifts positions and can change the number of hits, so the old matches can't be
  // used after it.
  const matches = first ? findTextMatches(view.state.doc, query) : found;
  const count = matches.starts.length;
  // The new text may hold the query, too.
  const isBehind = first && replace === 'current';
  // After replacing a hit at 10 with three characters, the search goes on from 13, past the new
  // text. A step of 0 therefore already lands on the following hit.
  const next = isBehind ? firstIndexFrom(matches, first.from + replacement.length) : current;
  // The second remainder brings negative results back into range: with 5 hits, going from 0 by -1
  // gives -1, then 4.
  const currentIndex = count === 0 ? 0 : (((next + step) % count) + count) % count;
  const shown = { matches, currentIndex, visible: visibleDocRange(view) };
  setFindAndRing(view, { hits: drawHits(view.state.doc, query, shown) });
  stopWatching();
  stopWatching = watchSight(view, () => drawInSight(view));
  const selected = matchAt(matches, currentIndex);
  if (selected) revealMatch(view, selected, CURRENT_HIT);
  // The app counts from 1, and 0 tells it that nothing is selected.
  sendEditorEvent('search', { index: selected ? currentIndex + 1 : 0, count });
}

function hitsToReplace(found: Matches, current: number, replace: FindRequest['replace']): TextRange[] {
  if (replace === 'all') return allMatches(found);
  const hit = replace === 'current' ? matchAt(found, current) : null;
  return hit ? [hit] : [];
}

let stopWatching = () => {};

function drawInSight(view: EditorView): void {
  const { hits } = findAndRingOf(view.state);
  if (!hits || !drawsOnlyNear(hits.matches)) return;
  const visible = visibleDocRange(view);
  // Redrawing dispatches to the editor, so an unchanged sight ends here.
  if (isSameSight(hits.visible, visible)) return;
  setFindAndRing(view, { hits: drawHits(view.state.doc, hits.query, { ...hits, visible }) });
}
