/**
 * Finds the words of a transcript again in a second hearing of the same recording, which knows who said them. People correct
 * transcripts, and no two hearings agree, so only words that can't be mistaken are matched; the rest stays open.
 */

/** A word as it is compared: "Él" and "el" are the same. */
interface ComparedWord {
  readonly word: string;
}

/** Where it stands in its text; `end` is behind the last letter. */
export interface WordToken extends ComparedWord {
  readonly at: number;
  readonly end: number;
}

export function wordTokens(text: string): WordToken[] {
  return Array.from(text.matchAll(/[\p{L}\p{M}\p{N}]+/gu), ({ 0: found, index }) => {
    const word = found
      .normalize('NFD')
      .replace(/\p{M}+/gu, '')
      .toLowerCase();
    return { word, at: index, end: index + found.length };
  });
}

export const UNMATCHED = -1;

/** A stretch of both lists, the ends not included. */
interface Window {
  readonly a: readonly [from: number, to: number];
  readonly b: readonly [from: number, to: number];
}

const MOST_PAIRS = 1_000_000;

/** For each word of `a` the index of its counterpart in `b`, or `UNMATCHED`. */
export function alignSpeakerWords(
  a: readonly ComparedWord[],
  b: readonly ComparedWord[],
  pairBudget = MOST_PAIRS,
): Int32Array {
  const matches = new Int32Array(a.length).fill(UNMATCHED);
  const windows: Window[] = [{ a: [0, a.length], b: [0, b.length] }];
  for (let window = windows.pop(); window; window = windows.pop()) {
    const pairs = equalPairs(a, b, window, pairBudget);
    if (pairs) matchSurePairs(pairs, window, matches);
    else windows.push(...matchAnchors(a, b, window, matches));
  }
  return matches;
}

/** Words that are equal, by their indexes: in the order of `a`, and those of one word from the last in `b` to the first. */
interface Pairs {
  readonly a: Uint32Array;
  readonly b: Uint32Array;
}

/** Null for more pairs than the budget allows. */
function equalPairs(
  a: readonly ComparedWord[],
  b: readonly ComparedWord[],
  window: Window,
  budget: number,
): Pairs | null {
  const places = new Map<string, number[]>();
  for (let index = window.b[1] - 1; index >= window.b[0]; index -= 1) {
    const word = b[index]?.word ?? '';
    const known = places.get(word);
    if (known) known.push(index);
    else places.set(word, [index]);
  }
  const placesOf = (index: number) => places.get(a[index]?.word ?? '') ?? [];
  let count = 0;
  for (let index = window.a[0]; index < window.a[1]; index += 1) count += placesOf(index).length;
  if (count > budget) return null;

  const pairs = { a: new Uint32Array(count), b: new Uint32Array(count) };
  let next = 0;
  for (let index = window.a[0]; index < window.a[1]; index += 1) {
    for (const place of placesOf(index)) {
      pairs.a[next] = index;
      pairs.b[next] = place;
      next += 1;
    }
  }
  return pairs;
}

/** Matches the pairs that every longest common order of both lists holds, for words that have no other chance. */
function matchSurePairs(pairs: Pairs, { b: [from, to] }: Window, matches: Int32Array): void {
  const before = chainLengths(
    pairs.b.map((place) => place - from),
    to - from,
  );
  const behind = chainLengths(pairs.b.map((place) => to - 1 - place).reverse(), to - from).reverse();
  const longest = before.reduce((most, length) => Math.max(most, length), 0);
  const isOnLongest = (pair: number) => (before[pair] ?? 0) + (behind[pair] ?? 0) - 1 === longest;

  /** How many pairs could be the first, the second, and so on, of a longest order. */
  const rivals = new Uint32Array(longest + 1);
  before.forEach((length, pair) => {
    if (isOnLongest(pair)) rivals[length] = (rivals[length] ?? 0) + 1;
  });
  for (const areSure of [true, false]) {
    before.forEach((length, pair) => {
      if (!isOnLongest(pair) || (rivals[length] === 1) !== areSure) return;
      matches[pairs.a[pair] ?? 0] = areSure ? (pairs.b[pair] ?? UNMATCHED) : UNMATCHED;
    });
  }
}

/**
 * For each place the length of the longest rising sequence of places that ends there. A binary indexed tree holds the longest
 * one below every place.
 */
function chainLengths(places: Uint32Array, width: number): Uint32Array {
  const longest = new Uint32Array(width + 1);
  return places.map((place) => {
    let length = 0;
    for (let node = place; node > 0; node -= node & -node) length = Math.max(length, longest[node] ?? 0);
    length += 1;
    for (let node = place + 1; node <= width; node += node & -node) {
      longest[node] = Math.max(longest[node] ?? 0, length);
    }
    return length;
  });
}

/** Matches words that both stretches hold once, where their order agrees. Answers the stretches between them. */
function matchAnchors(
  a: readonly ComparedWord[],
  b: readonly ComparedWord[],
  window: Window,
  matches: Int32Array,
): Window[] {
  const inB = uniqueWordPositions(b, window.b);
  const anchors: (readonly [placeA: number, placeB: number])[] = [];
  for (const [word, placeA] of uniqueWordPositions(a, window.a)) {
    const placeB = inB.get(word) ?? REPEATED;
    if (placeA !== REPEATED && placeB !== REPEATED) anchors.push([placeA, placeB]);
  }
  const lengths = chainLengths(
    Uint32Array.from(anchors, ([, place]) => place - window.b[0]),
    window.b[1] - window.b[0],
  );

  let wanted = lengths.reduce((most, length) => Math.max(most, length), 0);
  if (wanted === 0) return [];
  const between: Window[] = [];
  let [endA, endB] = [window.a[1], window.b[1]];
  for (let index = anchors.length - 1; index >= 0; index -= 1) {
    const [placeA, placeB] = anchors[index] ?? [0, 0];
    if (lengths[index] !== wanted) continue;
    matches[placeA] = placeB;
    between.push({ a: [placeA + 1, endA], b: [placeB + 1, endB] });
    [endA, endB, wanted] = [placeA, placeB, wanted - 1];
  }
  return [...between, { a: [window.a[0], endA], b: [window.b[0], endB] }];
}

const REPEATED = -1;

/** The index of each word of the stretch, or `REPEATED`. Those that stand there once come in their order. */
function uniqueWordPositions(words: readonly ComparedWord[], [from, to]: Window['a']): Map<string, number> {
  const positions = new Map<string, number>();
  for (let index = from; index < to; index += 1) {
    const word = words[index]?.word ?? '';
    positions.set(word, positions.has(word) ? REPEATED : index);
  }
  return positions;
}
