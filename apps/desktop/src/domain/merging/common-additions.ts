/**
 * What two texts both have, and the one out of which they should have grown doesn't, was there before both: the base is an older text of
 * one of them. It belongs into the base, or it would come twice.
 */
import { commonPlaces, type Places } from './common-places';
import { isWord, wordsOf } from './word-changes';

export interface Compared {
  readonly items: readonly string[];
  /** With the base. */
  readonly pairs: readonly Places[];
}

/**
 * In order. `isOneText` gets what both have of two stretches that were added at one place, and these: people may well use the same words by
 * chance.
 */
export function commonAdditions(
  theirs: Compared,
  ours: Compared,
  isOneText: (common: readonly Items[], their: Items, own: Items) => boolean,
): readonly Addition[] {
  const [their, own] = [theirs, ours].map(
    ({ pairs }) => new Map(pairs.map(([old, now]) => [now, old])),
  ) as unknown as readonly [InBase, InBase];
  if (their.size === theirs.items.length || own.size === ours.items.length) return [];
  /** By the stretches in which they stand. */
  const found = new Map<string, { readonly their: Stretch; readonly own: Stretch; readonly runs: Places[][] }>();
  let [theirStretch, ownStretch] = [NO_STRETCH, NO_STRETCH];
  const inNone = commonPlaces(theirs.items, ours.items).filter(([one, other]) => !their.has(one) && !own.has(other));
  for (const run of runsOf(inNone)) {
    const [[one, other] = [0, 0]] = run;
    if (one >= theirStretch.end) theirStretch = stretchAround(their, one, theirs.items.length);
    if (other >= ownStretch.end) ownStretch = stretchAround(own, other, ours.items.length);
    const key = `${theirStretch.start} ${ownStretch.start}`;
    const both = found.get(key) ?? { their: theirStretch, own: ownStretch, runs: [] };
    both.runs.push(run);
    found.set(key, both);
  }
  const textOf = (run: readonly Places[]) => run.map(([place]) => theirs.items[place] ?? '');
  const ofOneText = [...found.values()].filter((both) =>
    isOneText(
      both.runs.map(textOf),
      theirs.items.slice(both.their.start, both.their.end),
      ours.items.slice(both.own.start, both.own.end),
    ),
  );
  return ofOneText.flatMap(({ runs }) =>
    runs.flatMap((run): Addition[] => {
      const [first, end] = [run[0], run.at(-1)];
      if (!first || !end || !textOf(run).some(isWord)) return [];
      const place = Math.max(placeBefore(their, first[0]), placeBefore(own, first[1])) + 1;
      const isInOrder =
        place <= Math.min(placeBehind(their, end[0], theirs.items.length), placeBehind(own, end[1], ours.items.length));
      // A word comes with the blank before it.
      const hasBlank = theirs.items[first[0] - 1]?.trim() === '';
      return isInOrder ? [{ place, start: first[0] - (hasBlank ? 1 : 0), end: end[0] + 1 }] : [];
    }),
  );
}

interface Stretch {
  readonly start: number;
  readonly end: number;
}

const NO_STRETCH: Stretch = { start: 0, end: 0 };

/** The whole stretch around this place that isn't in the base. */
function stretchAround(inBase: InBase, place: number, length: number): Stretch {
  let [start, end] = [place, place + 1];
  while (start > 0 && !inBase.has(start - 1)) start -= 1;
  while (end < length && !inBase.has(end)) end += 1;
  return { start, end };
}

type Items = readonly string[];

/**
 * Whether two texts that were added at one place are one: at least half of the shorter one stands in both. People have many single words in
 * common, so these count only beside a longer stretch, and in texts of one length or with the same ends.
 */
export function isMostlyOne(common: readonly Items[], their: Items, own: Items): boolean {
  const [one = [], other = []] = [their, own].map((tokens) => tokens.filter(isWord));
  const shorter = Math.min(one.length, other.length);
  if (shorter === 1) return one[0] === other[0];
  const lengths = common.map((run) => run.filter(isWord).length);
  const sum = (counts: readonly number[]) => counts.reduce((all, count) => all + count, 0);
  if (one.length === other.length && 3 * sum(lengths) >= 2 * shorter) return true;
  const haveSameEnds = one[0] === other[0] && one.at(-1) === other.at(-1);
  const counted = haveSameEnds || lengths.some((count) => count > 2) ? lengths : lengths.filter((count) => count > 1);
  return counted.length > 0 && 2 * sum(counted) >= shorter;
}

export function haveOneText(one: string, other: string): boolean {
  const [words, others] = [wordsOf(one), wordsOf(other)];
  return isMostlyOne(
    runsOf(commonPlaces(words, others)).map((run) => run.map(([place]) => words[place] ?? '')),
    words,
    others,
  );
}

/** Groups places that follow each other in both lists. */
function runsOf(places: readonly Places[]): Places[][] {
  const runs: Places[][] = [];
  for (const next of places) {
    const last = runs.at(-1)?.at(-1);
    if (last && last[0] + 1 === next[0] && last[1] + 1 === next[1]) runs.at(-1)?.push(next);
    else runs.push([next]);
  }
  return runs;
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
