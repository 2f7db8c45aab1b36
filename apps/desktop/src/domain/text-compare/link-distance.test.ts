/*
 * Checks the count of missing words against fixed examples, against a plain table on random lists,
 * and in a run that is interrupted many times. `finished` sets no deadline, so a computation runs
 * to its end in one call.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { collectWords, linkDistance } from './link-distance';
import { advanceUntil, type Resumable } from '../resumable';

const finished = <Result>(computation: Resumable<Result>) => advanceUntil(computation, Infinity);

const distance = (baseline: string, current: string) =>
  finished(linkDistance(baseline.split(' ').filter(Boolean), current.split(' ').filter(Boolean)));

// Order matters: "a a a b" has enough of both words for "a b a", yet no "a" after its "b", so one
// is missing.
test.each([
  ['a b c', 'a b c', 0],
  ['a b c', '', 3],
  ['', 'a b c', 0],
  ['a b c d', 'a x c d', 1],
  ['a b c', 'c b a', 2],
  ['a b a', 'a a a b', 1],
])('from "%s" to "%s" %i words are missing', (baseline, current, missing) => {
  expect(distance(baseline, current)).toBe(missing);
});

/** The plain table that every way of counting has to agree with. */
function missingByTable(baseline: readonly string[], current: readonly string[]): number {
  let above = Array.from({ length: current.length + 1 }, () => 0);
  for (const word of baseline) {
    const row = [0];
    current.forEach((other, column) => {
      row.push(word === other ? above[column]! + 1 : Math.max(above[column + 1]!, row[column]!));
    });
    above = row;
  }
  // The last entry is the length of the longest common subsequence; baseline words outside it are
  // missing.
  return baseline.length - above.at(-1)!;
}

// Long lists of random words are more than 256 edits apart, and are counted in another way.
test.each([0, 450])('the missing words of lists from %i words on are counted right', (minLength) => {
  const words = fc.array(fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j'), {
    minLength,
    maxLength: minLength + 150,
  });
  fc.assert(
    fc.property(words, words, (baseline, current) => {
      const missing = missingByTable(baseline, current);
      expect(finished(linkDistance(baseline, current))).toBe(missing);
      // A limit equal to the result must not change it. One below, any number above the limit is
      // allowed.
      expect(finished(linkDistance(baseline, current, missing))).toBe(missing);
      if (missing > 0) expect(finished(linkDistance(baseline, current, missing - 1))).toBeGreaterThan(missing - 1);
    }),
    { numRuns: 30, seed: 1 },
  );
});

test('a long comparison goes on where it stopped', () => {
  // `word13` stands at places 13, 713 and so on up to 29,413, which makes 43. The blank in the
  // search text keeps `word130` and its like unchanged.
  const text = Array.from({ length: 30_000 }, (_, index) => `word${index % 700}`).join(' ');
  const [baseline, current]: [string[], string[]] = [[], []];
  finished(collectWords(text, baseline));
  finished(collectWords(text.replaceAll('word13 ', 'another\u00a0one\n'), current));
  const comparison = linkDistance(baseline, current);
  let stops = 0;
  let missing: number | undefined;
  // Only undefined means unfinished; the same generator is passed again, so its progress is kept.
  while ((missing = advanceUntil(comparison, performance.now() + 0.01)) === undefined) stops += 1;
  expect(missing).toBe(43);
  expect(stops).toBeGreaterThan(5);
});
