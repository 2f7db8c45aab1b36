/** How alike two passages are, and whether they stand between the same neighbours. Positions and lengths count UTF-16 units. */
import { foldTextForMatch } from '@/text/note-text/fold-text';

/** From `start` up to `end`, without it. */
export interface Passage {
  readonly start: number;
  readonly end: number;
}

/** One that begins or ends as a quote does. */
export interface ProbedPassage extends Passage {
  /** What was found, without what belongs to a word at its end. */
  readonly cut: Passage;
}

/** A short word in a long note would stand in too many places to compare them all. */
const MOST_MATCHES = 200;

/** Where the words begin, also where they overlap. */
export function occurrences(text: string, words: string): readonly number[] {
  const found: number[] = [];
  if (words === '') return found;
  let at = text.indexOf(words);
  while (at >= 0 && found.length < MOST_MATCHES) {
    found.push(at);
    at = text.indexOf(words, at + 1);
  }
  return found;
}

const LONGEST_PROBE = 32;

/**
 * How much of a quote's start and end is looked for where the whole is not found; nothing when half of it is shorter than `shortest`.
 * Halves are the surest, but a word that was changed in the middle spoils both of them; then one of the thirds is still there.
 */
export function probeSizes(length: number, shortest: number): readonly number[] {
  if (Math.floor(length / 2) < shortest) return [];
  const sizes = [length / 2, length / 3].map((size) => Math.min(LONGEST_PROBE, Math.floor(size)));
  return [...new Set(sizes)];
}

/** Where the words first begin in the passage; nothing for no words. */
export function firstWithin(text: string, words: string, { start, end }: Passage): number | undefined {
  if (words === '' || end <= start) return undefined;
  const at = text.slice(start, end + words.length - 1).indexOf(words);
  return at < 0 ? undefined : start + at;
}

/** Where the words last begin in the passage; nothing for no words. */
export function lastWithin(text: string, words: string, passage: Passage): number | undefined {
  const start = Math.max(0, passage.start);
  if (words === '' || passage.end <= start) return undefined;
  const at = text.slice(start, passage.end + words.length - 1).lastIndexOf(words);
  return at < 0 ? undefined : start + at;
}

/** How many units they share at their start. */
export function commonPrefix(one: string, other: string): number {
  const most = Math.min(one.length, other.length);
  let length = 0;
  while (length < most && one[length] === other[length]) length += 1;
  return length;
}

/** How many units they share at their end. */
export function commonSuffix(one: string, other: string): number {
  const most = Math.min(one.length, other.length);
  let length = 0;
  while (length < most && one[one.length - 1 - length] === other[other.length - 1 - length]) length += 1;
  return length;
}

/** True when at least this share of the longer one stands unchanged at the start and the end of both. */
export function isMostlyEqual(changed: string, quote: string, share: number): boolean {
  const same = Math.min(commonPrefix(changed, quote) + commonSuffix(changed, quote), quote.length);
  return same >= share * Math.max(changed.length, quote.length);
}

const ENOUGH_WORDS = 0.8;

/** True when both consist of nearly the same words, in whatever order. */
export function hasSameWords(one: string, other: string): boolean {
  const [words, left] = [wordsOf(one), wordsOf(other)];
  const total = words.length + left.length;
  if (left.length === 0) return false;
  let shared = 0;
  for (const word of words) {
    const at = left.indexOf(word);
    if (at < 0) continue;
    left.splice(at, 1);
    shared += 1;
  }
  return (2 * shared) / total >= ENOUGH_WORDS;
}

function wordsOf(text: string): string[] {
  const words = foldTextForMatch(text).text.split(' ');
  return words.map((word) => word.replace(/[^\p{L}\p{N}]/gu, '')).filter((word) => word !== '');
}

/** The end of the word in which a position lies; a position between words stays. */
export function wordEnd(text: string, position: number): number {
  let end = position;
  while (isInWord(text, end)) end += 1;
  return end;
}

export function wordStart(text: string, position: number): number {
  let start = position;
  while (isInWord(text, start)) start -= 1;
  return start;
}

function isInWord(text: string, position: number): boolean {
  if (position <= 0 || position >= text.length) return false;
  return !/\s/.test(text.slice(position - 1, position + 1));
}

// Neighbours

/** What stands right before and right behind a passage, folded. */
export interface Neighbours {
  readonly before: string;
  readonly after: string;
}

export function neighbours(before: string, after: string, width: number): Neighbours {
  return {
    before: foldTextForMatch(before).text.trimEnd().slice(-width),
    after: foldTextForMatch(after).text.trimStart().slice(0, width),
  };
}

/**
 * On how many of its two sides the passage has these neighbours. An empty one means the start or the end of the note.
 */
export function countNeighbours(text: string, { start, end }: Passage, wanted: Neighbours, width: number): number {
  const found = neighbours(text.slice(Math.max(0, start - width), start), text.slice(end, end + width), width);
  const isBefore = wanted.before === '' ? found.before === '' : found.before.endsWith(wanted.before);
  const isAfter = wanted.after === '' ? found.after === '' : found.after.startsWith(wanted.after);
  return Number(isBefore) + Number(isAfter);
}
