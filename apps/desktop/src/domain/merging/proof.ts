/**
 * Proves a joined text by counting, whatever way it was made: what somebody wrote is in it, what somebody deleted isn't, and what both have
 * stands there once.
 */
import { wordsOf } from './word-changes';

export function isProven(base: string, theirs: string, ours: string, joined: string): boolean {
  const words = [base, theirs, ours, joined].map(wordsOf) as unknown as AllWords;
  const pairs = counted(...(words.map(pairsOf) as unknown as AllWords));
  // A word may well be added twice. Two in a row that both have are from one text, and so are the others that both have.
  const isOneText = pairs.some(({ isAddedByBoth }) => isAddedByBoth);
  return (
    pairs.every(({ isAddedByBoth, least, count }) => !isAddedByBoth || count <= least) &&
    counted(...words).every(
      ({ isAddedByBoth, least, most, count }) => least <= count && count <= (isOneText && isAddedByBoth ? least : most),
    )
  );
}

type Words = readonly string[];
type AllWords = readonly [Words, Words, Words, Words];

interface Counted {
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

const pairsOf = (words: Words): string[] => words.slice(1).map((word, index) => `${words[index]} ${word}`);
