/**
 * What two texts both have, and the one out of which they should have grown doesn't, was there before both: the base is an older text of
 * one of them. It belongs into the base, or it would come twice.
 */
import { commonPlaces, type Places } from './common-places';
import { isWord } from './word-changes';

export interface Compared {
  readonly items: readonly string[];
  /** With the base. */
  readonly pairs: readonly Places[];
}

/** In order. `isEnough` says of a stretch that both have it by no chance. Then all other ones that hold words are from the same text. */
export function commonAdditions(
  theirs: Compared,
  ours: Compared,
  isEnough: (stretch: readonly string[]) => boolean,
): readonly Addition[] {
  const [their, own] = [theirs, ours].map(
    ({ pairs }) => new Map(pairs.map(([old, now]) => [now, old])),
  ) as unknown as readonly [InBase, InBase];
  if (their.size === theirs.items.length || own.size === ours.items.length) return [];
  const runs: Places[][] = [];
  for (const places of commonPlaces(theirs.items, ours.items)) {
    if (their.has(places[0]) || own.has(places[1])) continue;
    const last = runs.at(-1)?.at(-1);
    if (last && last[0] + 1 === places[0] && last[1] + 1 === places[1]) runs.at(-1)?.push(places);
    else runs.push([places]);
  }
  const stretchOf = (run: readonly Places[]) => run.map(([place]) => theirs.items[place] ?? '');
  if (!runs.some((run) => isEnough(stretchOf(run)))) return [];
  return runs.flatMap((run): Addition[] => {
    const [first, last] = [run[0], run.at(-1)];
    if (!first || !last || !stretchOf(run).some(isWord)) return [];
    const place = Math.max(placeBefore(their, first[0]), placeBefore(own, first[1])) + 1;
    const isInOrder =
      place <= Math.min(placeBehind(their, last[0], theirs.items.length), placeBehind(own, last[1], ours.items.length));
    // A word comes with the blank before it.
    const hasBlank = theirs.items[first[0] - 1]?.trim() === '';
    return isInOrder ? [{ place, start: first[0] - (hasBlank ? 1 : 0), end: last[0] + 1 }] : [];
  });
}

/** What stands in their list from `start` to `end` belongs into the base before the item at `place`. */
export interface Addition {
  readonly place: number;
  readonly start: number;
  readonly end: number;
}

export function withAdditions<Item>(
  base: readonly Item[],
  theirs: readonly Item[],
  additions: readonly Addition[],
): readonly Item[] {
  if (additions.length === 0) return base;
  const parts: Item[] = [];
  let from = 0;
  for (const { place, start, end } of additions) {
    parts.push(...base.slice(from, place), ...theirs.slice(start, end));
    from = place;
  }
  return [...parts, ...base.slice(from)];
}

/** By places in a list, those of the same items in the base. */
type InBase = ReadonlyMap<number, number>;

function placeBefore(inBase: InBase, place: number): number {
  for (let index = place - 1; index >= 0; index -= 1) {
    const found = inBase.get(index);
    if (found !== undefined) return found;
  }
  return -1;
}

function placeBehind(inBase: InBase, place: number, length: number): number {
  for (let index = place + 1; index < length; index += 1) {
    const found = inBase.get(index);
    if (found !== undefined) return found;
  }
  return Infinity;
}
