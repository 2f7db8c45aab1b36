/**
 * Blocks that one side moved are moved in the other texts, too, before these are joined: who wrote in such a block finds the words where
 * it stands now, and one that both moved stands there once.
 */
import type { Places } from './common-places';
import { compareLines, haveWordsInCommon } from './line-changes';
import type { Line } from './text-lines';

type Lines = readonly Line[];

export function followMoves(base: Lines, theirs: Lines, ours: Lines): readonly [Lines, Lines, Lines] {
  const [theirBase, oursAsTheirs] = orderedAs(theirs, base, ours);
  const [bothBase, theirsAsOurs] = orderedAs(oursAsTheirs, theirBase, theirs);
  return [bothBase, theirsAsOurs, oursAsTheirs];
}

/** `base` and `other` with the blocks that `side` moved where `side` has them. */
function orderedAs(side: Lines, base: Lines, other: Lines): readonly [base: Lines, other: Lines] {
  const { pairs } = compareLines(base, side);
  const moved = movedLines(base, side, pairs);
  if (moved.length === 0) return [base, other];
  const inSide = new Map([...pairs, ...moved]);
  const toBase = new Map([...inSide].map(([line, place]) => [place, line]));
  const kept = compareLines(base, other).pairs;
  const inOther = new Map([...kept, ...movedLines(base, other, kept)]);

  const [baseOrder, otherOrder] = [[...base.keys()], [...other.keys()]];
  for (const [line, place] of moved) {
    let above = place - 1;
    while (above >= 0 && !toBase.has(above)) above -= 1;
    moveBelow(baseOrder, line, toBase.get(above));
    const there = inOther.get(line);
    if (there === undefined) continue;
    const before = baseOrder.slice(0, baseOrder.indexOf(line)).findLast((earlier) => inOther.has(earlier));
    moveBelow(otherOrder, there, before === undefined ? undefined : inOther.get(before));
  }
  // A block has other line breaks behind it at the end of a text.
  const breaksOf = (line: number) => side[inSide.get(line) ?? -1]?.breaks;
  const fromBase = new Map([...inOther].map(([line, place]) => [place, line]));
  return [
    baseOrder.flatMap((line) => withBreaks(base[line], breaksOf(line))),
    otherOrder.flatMap((place) => {
      const line = fromBase.get(place) ?? -1;
      const isUntouched = base[line]?.breaks === other[place]?.breaks;
      return withBreaks(other[place], isUntouched ? breaksOf(line) : undefined);
    }),
  ];
}

const withBreaks = (line: Line | undefined, breaks: string | undefined): Line[] =>
  line ? [breaks === undefined ? line : { ...line, breaks }] : [];

function moveBelow(order: number[], line: number, above: number | undefined): void {
  order.splice(order.indexOf(line), 1);
  order.splice(above === undefined ? 0 : order.indexOf(above) + 1, 0, line);
}

/** Blocks that stand in another order now, or were reworded where they came to stand. As they stand in `now`. */
function movedLines(old: Lines, now: Lines, pairs: readonly Places[]): Places[] {
  const moved: Places[] = [];
  const places = singlesAmong(now, new Set(pairs.map(([, place]) => place)));
  const left = singlesAmong(old, new Set(pairs.map(([line]) => line)));
  const take = (text: string, later: string | undefined) => {
    const [line, place] = [left.get(text), places.get(later ?? '')];
    if (line === undefined || later === undefined || place === undefined) return;
    moved.push([line, place]);
    left.delete(text);
    places.delete(later);
  };
  for (const text of left.keys()) take(text, text);
  if (left.size * places.size <= MOST_COMPARED) {
    for (const text of left.keys())
      take(
        text,
        [...places.keys()].find((later) => haveWordsInCommon(text, later)),
      );
  }
  return moved.toSorted((one, other) => one[1] - other[1]);
}

const MOST_COMPARED = 400;

/** The places of unpaired lines with words that stand there only once, by their text. */
function singlesAmong(lines: Lines, paired: ReadonlySet<number>): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  lines.forEach(({ text }, place) => {
    if (paired.has(place) || !/[\p{L}\p{N}]/u.test(text)) return;
    if (places.has(text)) repeated.add(text);
    places.set(text, place);
  });
  for (const text of repeated) places.delete(text);
  return places;
}
