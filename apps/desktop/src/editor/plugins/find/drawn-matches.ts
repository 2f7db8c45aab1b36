/**
 * Matches as they are drawn into a note. Of many only those near the screen and near the current one are drawn: each is an
 * element more. While a person types, the drawing moves along and only the changed blocks are searched and drawn anew.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { firstIndexFrom, matchAt, type Matches, type MatchRule, NO_MATCHES, updateMatches } from './matches';

const FIND_DECORATE_ALL_LIMIT = 300;
/** With more, Chromium takes longer for each key stroke. What is scrolled into sight is drawn in the next frame. */
const FIND_WINDOW_MARGIN = 1000;

export interface ShownMatches {
  readonly matches: Matches;
  readonly currentIndex: number;
  /** What is on the screen; null when nothing of the note is. */
  readonly visible: TextRange | null;
}

export interface DrawnMatches extends ShownMatches {
  readonly drawing: DecorationSet;
}

export interface MatchClasses {
  readonly match: string;
  readonly current: string;
}

export const NOTHING_DRAWN: DrawnMatches = {
  matches: NO_MATCHES,
  currentIndex: 0,
  visible: null,
  drawing: DecorationSet.empty,
};

/** Whether the drawing depends on what is on the screen. */
export function drawsOnlyNear({ starts }: Matches): boolean {
  return starts.length > FIND_DECORATE_ALL_LIMIT;
}

export function drawMatches(doc: Node, shown: ShownMatches, classes: MatchClasses): DrawnMatches {
  const { matches, currentIndex, visible } = shown;
  const decorations = decorationsIn({ from: 0, to: doc.content.size }, shown, classes);
  return { matches, currentIndex, visible, drawing: DecorationSet.create(doc, decorations) };
}

interface MatchLook {
  readonly rule: MatchRule;
  readonly classes: MatchClasses;
}

/** After a change of the note. The current match is the first one from `goesOnAt` on, a position in the changed note. */
export function followChange(
  transaction: Transaction,
  drawn: DrawnMatches,
  goesOnAt: number,
  { rule, classes }: MatchLook,
): DrawnMatches {
  const { before, doc, mapping } = transaction;
  const { matches, searched } = updateMatches(drawn.matches, before, doc, rule);
  const next = firstIndexFrom(matches, goesOnAt);
  const currentIndex = next < matches.starts.length ? next : 0;
  const visible = drawn.visible && {
    from: mapping.map(drawn.visible.from, -1),
    to: mapping.map(drawn.visible.to, 1),
  };
  const shown = { matches, currentIndex, visible };

  const currentBefore = matchAt(drawn.matches, drawn.currentIndex);
  const isMinor =
    searched.to - searched.from < FIND_WINDOW_MARGIN &&
    drawsOnlyNear(matches) === drawsOnlyNear(drawn.matches) &&
    currentBefore !== null &&
    mapping.map(currentBefore.from) === matches.starts[currentIndex];
  if (!isMinor) return drawMatches(doc, shown, classes);
  const moved = drawn.drawing.map(mapping, doc);
  const kept = moved.remove(moved.find(searched.from, searched.to));
  return { ...shown, drawing: kept.add(doc, decorationsIn(searched, shown, classes)) };
}

function decorationsIn(range: TextRange, shown: ShownMatches, classes: MatchClasses): Decoration[] {
  const { matches, currentIndex } = shown;
  const decorations: Decoration[] = [];
  for (const drawn of drawnRanges(shown)) {
    const end = firstIndexFrom(matches, Math.min(range.to, drawn.to));
    for (let index = firstIndexFrom(matches, Math.max(range.from, drawn.from)); index < end; index += 1) {
      const match = matchAt(matches, index);
      const look = { class: index === currentIndex ? classes.current : classes.match };
      // A link to a note gets the class on its own element.
      if (match) decorations.push(Decoration.inline(match.from, match.to, look));
    }
  }
  return decorations;
}

function drawnRanges({ matches, currentIndex, visible }: ShownMatches): TextRange[] {
  if (!drawsOnlyNear(matches)) return [{ from: 0, to: Infinity }];
  const margin = visible ? Math.max((visible.to - visible.from) / 2, FIND_WINDOW_MARGIN) : 0;
  return mergeRanges([...widened(matchAt(matches, currentIndex), FIND_WINDOW_MARGIN), ...widened(visible, margin)]);
}

function widened(range: TextRange | null, margin: number): TextRange[] {
  return range ? [{ from: range.from - margin, to: range.to + margin }] : [];
}
