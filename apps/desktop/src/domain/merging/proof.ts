/**
 * Proves a joined text by counting, whatever way it was made: what somebody wrote is in it, what somebody deleted isn't, and what both have
 * stands there once.
 */
import { isWord, wordsOf } from './word-changes';

export function isProven(base: string, theirs: string, ours: string, joined: string): boolean {
  const texts = [base, theirs, ours, joined] as const;
  const lines = texts.map((text) => text.split('\n').filter(isWord)) as unknown as AllWords;
  const twice = counted(...lines).flatMap(({ word, isAddedByBoth, least, count }) =>
    isAddedByBoth && count > least ? [word] : [],
  );
  const isOneText = twice.flatMap(wordsOf).length > MOST_BY_CHANCE || twice.some((line) => !isParted(line, lines));
  return (
    !isOneText &&
    counted(...(texts.map(wordsOf) as unknown as AllWords)).every(
      ({ least, most, count }) => least <= count && count <= most,
    )
  );
}

/** Two people may well give two parts of a note the same short heading. More words in lines that both have are from one text. */
const MOST_BY_CHANCE = 2;

/** Whether something of the base stands between a line and the same one. */
function isParted(line: string, [base, , , joined]: AllWords): boolean {
  const known = new Set(base);
  const between = joined.slice(joined.indexOf(line) + 1, joined.lastIndexOf(line));
  return between.some((other) => known.has(other));
}

type Words = readonly string[];
type AllWords = readonly [Words, Words, Words, Words];

interface Counted {
  readonly word: string;
  readonly least: number;
  readonly most: number;
  readonly isAddedByBoth: boolean;
  readonly count: number;
}

function counted(base: Words, theirs: Words, ours: Words, joined: Words): Counted[] {
  const [old, their, own, now] = [base, theirs, ours, joined].map(countsOf) as [Counts, Counts, Counts, Counts];
  return [...new Set([...old.keys(), ...their.keys(), ...own.keys()])].map((word) => {
    const before = old.get(word) ?? 0;
    const changes = [(their.get(word) ?? 0) - before, (own.get(word) ?? 0) - before] as const;
    const sum = Math.max(0, before + changes[0] + changes[1]);
    const isAddedByBoth = changes[0] > 0 && changes[1] > 0;
    const isDeletedByBoth = changes[0] < 0 && changes[1] < 0;
    return {
      word,
      isAddedByBoth,
      // Both may have added, or deleted, the same one.
      least: isAddedByBoth ? before + Math.max(...changes) : sum,
      most: isDeletedByBoth ? before + Math.min(...changes) : sum,
      count: now.get(word) ?? 0,
    };
  });
}

type Counts = ReadonlyMap<string, number>;

function countsOf(words: Words): Counts {
  const counts = new Map<string, number>();
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
  return counts;
}
