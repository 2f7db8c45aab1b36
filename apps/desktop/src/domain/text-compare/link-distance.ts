/**
 * How far a text has moved away from an earlier one: the words of the earlier text that are missing, in order, from the
 * current one. Transcripts of many hours are compared in steps of a fraction of a millisecond.
 */
import type { Resumable } from '../resumable';

/** Words, or comparisons of words, in one step. */
const LINK_DISTANCE_STEP = 8192;

/**
 * The number of baseline words without a counterpart in the current ones. Once it is certain to exceed the limit, a lower
 * number above the limit may stand for it.
 */
export function* linkDistance(
  baseline: readonly string[],
  current: readonly string[],
  limit = Infinity,
): Resumable<number> {
  const start = yield* commonStart(baseline, current);
  const end = yield* commonEnd(baseline, current, start);
  const [baselineEnd, currentEnd] = [baseline.length - end, current.length - end];
  const baselineCount = baselineEnd - start;
  if (baselineCount === 0 || currentEnd === start) return baselineCount;

  const idByWord = new Map<string, number>();
  const baselineIds = yield* idsOf(baseline.slice(start, baselineEnd), (word) => {
    const id = idByWord.get(word) ?? idByWord.size;
    idByWord.set(word, id);
    return id;
  });
  const distinct = idByWord.size;
  const currentIds = yield* idsOf(current.slice(start, currentEnd), (word) => idByWord.get(word) ?? distinct);

  if (limit < baselineCount) {
    const missing = missingWordsLowerBound(baselineIds, currentIds, distinct);
    if (missing > limit) return missing;
  }
  const edits = yield* boundedMyersDiff(baselineIds, currentIds, LINK_DISTANCE_MYERS_MAX_D);
  if (edits !== null) return (baselineCount - currentIds.length + edits) / 2;
  return baselineCount - (yield* commonLength(baselineIds, currentIds, distinct));
}

/** Adds the words of a text to the list: what stands between blanks. */
export function* collectWords(text: string, words: string[]): Resumable<void> {
  const blank = /\s/g;
  for (let start = 0, end = 0; start < text.length; start = end) {
    blank.lastIndex = start + 2 * LINK_DISTANCE_STEP;
    end = blank.exec(text)?.index ?? text.length;
    for (const word of text.slice(start, end).split(/\s+/)) if (word !== '') words.push(word);
    yield;
  }
}

/** How many words both lists begin with. */
function* commonStart(a: readonly string[], b: readonly string[]): Resumable<number> {
  const most = Math.min(a.length, b.length);
  let count = 0;
  while (count < most && a[count] === b[count]) {
    count += 1;
    if (count % LINK_DISTANCE_STEP === 0) yield;
  }
  return count;
}

/** How many words both lists end with, behind their common start. */
function* commonEnd(a: readonly string[], b: readonly string[], start: number): Resumable<number> {
  const most = Math.min(a.length, b.length) - start;
  let count = 0;
  while (count < most && a[a.length - 1 - count] === b[b.length - 1 - count]) {
    count += 1;
    if (count % LINK_DISTANCE_STEP === 0) yield;
  }
  return count;
}

function* idsOf(words: readonly string[], idOf: (word: string) => number): Resumable<Uint32Array> {
  const ids = new Uint32Array(words.length);
  for (const [index, word] of words.entries()) {
    ids[index] = idOf(word);
    if ((index + 1) % LINK_DISTANCE_STEP === 0) yield;
  }
  return ids;
}

/** The words that the current text doesn't hold often enough, wherever they stand. The id `distinct` is no baseline word. */
function missingWordsLowerBound(baseline: Uint32Array, current: Uint32Array, distinct: number): number {
  const surplus = new Int32Array(distinct + 1);
  for (const id of baseline) surplus[id] = (surplus[id] ?? 0) + 1;
  for (const id of current) surplus[id] = (surplus[id] ?? 0) - 1;
  return surplus.subarray(0, distinct).reduce((sum, count) => sum + Math.max(0, count), 0);
}

const LINK_DISTANCE_MYERS_MAX_D = 256;

/**
 * The fewest insertions and deletions that turn one list into the other, or null when there are more than `maxEdits`. The
 * greedy search of Myers: its time grows with the length of the lists times the number of edits.
 */
function* boundedMyersDiff(a: Uint32Array, b: Uint32Array, maxEdits: number): Resumable<number | null> {
  const most = Math.min(maxEdits, a.length + b.length);
  /** The furthest place in `a` that is reached on each diagonal. */
  const furthest = new Int32Array(2 * most + 3);
  const middle = most + 1;
  let work = 0;
  for (let edits = 0; edits <= most; edits += 1) {
    for (let diagonal = -edits; diagonal <= edits; diagonal += 2) {
      const [below = 0, above = 0] = [furthest[middle + diagonal - 1], furthest[middle + diagonal + 1]];
      const inserts = diagonal === -edits || (diagonal !== edits && below < above);
      let place = inserts ? above : below + 1;
      while (place < a.length && place - diagonal < b.length && a[place] === b[place - diagonal]) {
        place += 1;
        work += 1;
        if (work % LINK_DISTANCE_STEP === 0) yield;
      }
      furthest[middle + diagonal] = place;
      if (place >= a.length && place - diagonal >= b.length) return edits;
      work += 1;
      if (work % LINK_DISTANCE_STEP === 0) yield;
    }
  }
  return null;
}

/** Rows that one 32-bit number holds. */
const ROWS = 32;

/** The length of the longest list that both hold in the same order, however much they differ. */
function* commonLength(baseline: Uint32Array, current: Uint32Array, distinct: number): Resumable<number> {
  const masks = new Uint32Array(distinct + 1);
  const carries = new Uint8Array(current.length);
  const slice = ROWS * Math.max(1, Math.floor((4 * LINK_DISTANCE_STEP) / current.length));
  let length = 0;
  for (let row = 0; row < baseline.length; row += slice) {
    length += lcsBitParallelRows(baseline.subarray(row, row + slice), current, masks, carries);
    yield;
  }
  return length;
}

/**
 * What these rows of the baseline add to the common length. The table of lengths is filled 32 rows at a time, as bits of
 * one number; `carries` takes what each column hands on to the rows below.
 */
function lcsBitParallelRows(rows: Uint32Array, current: Uint32Array, masks: Uint32Array, carries: Uint8Array): number {
  let length = 0;
  for (let first = 0; first < rows.length; first += ROWS) {
    const block = rows.subarray(first, first + ROWS);
    block.forEach((id, row) => (masks[id] = (masks[id] ?? 0) | (1 << row)));
    let unmatched = 0xffffffff;
    for (let column = 0; column < current.length; column += 1) {
      const mask = masks[current[column] ?? 0] ?? 0;
      const sum = unmatched + ((unmatched & mask) >>> 0) + (carries[column] ?? 0);
      carries[column] = sum > 0xffffffff ? 1 : 0;
      unmatched = (sum | (unmatched & ~mask)) >>> 0;
    }
    for (let row = 0; row < block.length; row += 1) if (((unmatched >>> row) & 1) === 0) length += 1;
    block.forEach((id) => (masks[id] = 0));
  }
  return length;
}
