/**
 * Finds what two lists have in common, in the time of their differences: two long texts with a few changes cost little more than to
 * read them, however often they say the same.
 */
import { commonEdges } from '../text-compare/common-edges';

/** The places of the same item in both lists. */
export type Places = readonly [old: number, now: number];

/** More differences than this in one stretch, and the stretch counts as replaced, save for what stands in it once. */
const MOST_DIFFERENCES = 1_500;

/** The places of the items that both lists share, in order. */
export function commonPlaces(old: readonly string[], now: readonly string[]): Places[] {
  const ids = new Map<string, number>();
  const idOf = (text: string): number => {
    const known = ids.get(text);
    if (known !== undefined) return known;
    ids.set(text, ids.size);
    return ids.size - 1;
  };
  const { start, end } = commonEdges(old, now);
  const [oldIds, nowIds] = [old, now].map((list) => Int32Array.from(list.slice(start, list.length - end), idOf)) as [
    Int32Array,
    Int32Array,
  ];
  const places: Places[] = [];
  for (let place = 0; place < start; place += 1) places.push([place, place]);
  for (const [one, other] of placesBetween(oldIds, nowIds)) places.push([start + one, start + other]);
  for (let back = end; back > 0; back -= 1) places.push([old.length - back, now.length - back]);
  return places;
}

function placesBetween(old: Int32Array, now: Int32Array): Places[] {
  const few = placesOfFewChanges(old, now);
  if (few) return few;
  const anchors = anchorsOf(old, now);
  if (anchors.length === 0) return [];
  const places: Places[] = [];
  let [from, start] = [0, 0];
  for (const [to, end] of [...anchors, [old.length, now.length] as const]) {
    for (const [one, other] of placesOfFewChanges(old.subarray(from, to), now.subarray(start, end)) ?? []) {
      places.push([from + one, start + other]);
    }
    if (to < old.length) places.push([to, end]);
    [from, start] = [to + 1, end + 1];
  }
  return places;
}

/**
 * The greedy search for a shortest list of changes: after each change more, how far each diagonal of the table of both lists reaches.
 * Null where there are too many.
 */
function placesOfFewChanges(old: Int32Array, now: Int32Array): Places[] | null {
  const [height, width] = [old.length, now.length];
  if (height === 0 || width === 0) return [];
  const most = Math.min(height + width, MOST_DIFFERENCES);
  if (height + width > most && countAlone(old, now) + countAlone(now, old) > most) return null;
  const reached = new Int32Array(2 * most + 2);
  const rounds: Int32Array[] = [];
  const isDown = (diagonal: number, changes: number, from: Int32Array, middle: number) =>
    diagonal === -changes ||
    (diagonal !== changes && (from[middle + diagonal - 1] ?? 0) < (from[middle + diagonal + 1] ?? 0));
  for (let changes = 0; changes <= most; changes += 1) {
    // Only these diagonals have been reached before this round.
    rounds.push(reached.slice(most - changes, most + changes + 1));
    for (let diagonal = -changes; diagonal <= changes; diagonal += 2) {
      let row = isDown(diagonal, changes, reached, most)
        ? (reached[most + diagonal + 1] ?? 0)
        : (reached[most + diagonal - 1] ?? 0) + 1;
      while (row < height && row - diagonal < width && old[row] === now[row - diagonal]) row += 1;
      reached[most + diagonal] = row;
      if (row >= height && row - diagonal >= width) return placesOnWay(old, now, rounds, isDown);
    }
  }
  return null;
}

/** How many items of a list the other hasn't. */
function countAlone(list: Int32Array, other: Int32Array): number {
  const isInOther = new Uint8Array(1 + Math.max(highestOf(list), highestOf(other)));
  for (const id of other) isInOther[id] = 1;
  let count = 0;
  for (const id of list) count += isInOther[id] === 1 ? 0 : 1;
  return count;
}

const highestOf = (list: Int32Array) => list.reduce((highest, id) => Math.max(highest, id), 0);

function placesOnWay(
  old: Int32Array,
  now: Int32Array,
  rounds: readonly Int32Array[],
  isDown: (diagonal: number, changes: number, from: Int32Array, middle: number) => boolean,
): Places[] {
  const places: Places[] = [];
  let [row, column] = [old.length, now.length];
  for (let changes = rounds.length - 1; changes >= 0; changes -= 1) {
    const before = rounds[changes] ?? new Int32Array(1);
    const diagonal = row - column;
    const earlier = isDown(diagonal, changes, before, changes) ? diagonal + 1 : diagonal - 1;
    const [rowBefore, columnBefore] =
      changes === 0 ? [0, 0] : [before[changes + earlier] ?? 0, (before[changes + earlier] ?? 0) - earlier];
    while (row > rowBefore && column > columnBefore && old[row - 1] === now[column - 1]) {
      row -= 1;
      column -= 1;
      places.push([row, column]);
    }
    [row, column] = [rowBefore, columnBefore];
  }
  return places.reverse();
}

/** Items that stand once in each list, as many as have the same order in both. */
function anchorsOf(old: Int32Array, now: Int32Array): Places[] {
  const placesNow = placesOfSingles(now);
  const pairs: Places[] = [];
  for (const [id, place] of placesOfSingles(old)) {
    const there = placesNow.get(id);
    if (there !== undefined) pairs.push([place, there]);
  }
  return longestRise(pairs);
}

function placesOfSingles(list: Int32Array): ReadonlyMap<number, number> {
  const places = new Map<number, number>();
  const repeated = new Set<number>();
  list.forEach((id, place) => (places.has(id) ? repeated.add(id) : places.set(id, place)));
  for (const id of repeated) places.delete(id);
  return places;
}

/** The longest part of the pairs in which the second places rise as the first ones do. */
function longestRise(pairs: readonly Places[]): Places[] {
  /** By length, the pair with which a rise of that length ends lowest. */
  const ends: number[] = [];
  const before: (number | undefined)[] = [];
  pairs.forEach(([, place], index) => {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((pairs[ends[middle] ?? 0]?.[1] ?? 0) < place) low = middle + 1;
      else high = middle;
    }
    before[index] = ends[low - 1];
    ends[low] = index;
  });
  const rise: Places[] = [];
  for (let index = ends.at(-1); index !== undefined; index = before[index]) {
    const pair = pairs[index];
    if (pair) rise.push(pair);
  }
  return rise.reverse();
}
