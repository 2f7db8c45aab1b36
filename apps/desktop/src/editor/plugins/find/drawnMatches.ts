/** Draws matches into the note. Of many only those near the screen and near the current one: each is an element more. */
import type { Node } from '@milkdown/kit/prose/model';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { firstIndexFrom, matchAt, type Matches } from './matches';

const FIND_DECORATE_ALL_LIMIT = 300;
const FIND_WINDOW_MARGIN = 4000;

export interface DrawnMatches {
  readonly matches: Matches;
  /** Index of the current match. */
  readonly current: number;
  /** What is on the screen. */
  readonly visible: TextRange | null;
}

interface MatchClasses {
  readonly match: string;
  readonly current: string;
}

/** Whether what is drawn depends on what is on the screen. */
export function drawsOnlyNear({ starts }: Matches): boolean {
  return starts.length > FIND_DECORATE_ALL_LIMIT;
}

export function drawMatches(doc: Node, drawn: DrawnMatches, classes: MatchClasses): DecorationSet {
  const { matches, current } = drawn;
  const decorations: Decoration[] = [];
  for (const { from, to } of drawnIndexes(drawn)) {
    for (let index = from; index < to; index += 1) {
      const match = matchAt(matches, index);
      const look = { class: index === current ? classes.current : classes.match };
      // Also around a link to a note: its element gets the class.
      if (match) decorations.push(Decoration.inline(match.from, match.to, look));
    }
  }
  return DecorationSet.create(doc, decorations);
}

function drawnIndexes({ matches, current, visible }: DrawnMatches): TextRange[] {
  if (!drawsOnlyNear(matches)) return [{ from: 0, to: matches.starts.length }];
  const windows = [widened(matchAt(matches, current), FIND_WINDOW_MARGIN)];
  if (visible) windows.push(widened(visible, Math.max(visible.to - visible.from, FIND_WINDOW_MARGIN)));
  return mergeRanges(windows.flatMap((window) => window ?? [])).map(({ from, to }) => ({
    from: firstIndexFrom(matches, from),
    to: firstIndexFrom(matches, to),
  }));
}

function widened(range: TextRange | null, by: number): TextRange | null {
  return range && { from: range.from - by, to: range.to + by };
}
