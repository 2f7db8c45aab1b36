/** The functions that formulas may call; there are no others. */

export type AggregateKind = 'sum' | 'avg' | 'min' | 'max' | 'count' | 'product';

/** By their names in lower case, English and Spanish. */
export const FORMULA_FUNCTIONS: ReadonlyMap<string, AggregateKind> = new Map([
  ['sum', 'sum'],
  ['suma', 'sum'],
  ['total', 'sum'],
  ['average', 'avg'],
  ['avg', 'avg'],
  ['promedio', 'avg'],
  ['media', 'avg'],
  ['min', 'min'],
  ['max', 'max'],
  ['count', 'count'],
  ['counta', 'count'],
  ['product', 'product'],
  ['producto', 'product'],
]);

/**
 * Values that aren't finite are neither combined nor counted. Without a single finite value the
 * count is 0 and every other kind gives null.
 */
export function aggregateValues(kind: AggregateKind, values: readonly number[]): number | null {
  const combine = COMBINE[kind];
  let count = 0;
  let result = 0;
  for (const value of values) {
    if (!Number.isFinite(value)) continue;
    // The first value is taken as it stands, so min, max and product need no neutral start: for
    // [3, 5], min begins at 3 and not at 0.
    result = count === 0 ? value : combine(result, value);
    count++;
  }
  if (kind === 'count') return count;
  if (count === 0) return null;
  // avg has only been summed so far: [2, 4] gives 6 / 2 = 3.
  return kind === 'avg' ? result / count : result;
}

const add = (a: number, b: number) => a + b;

const COMBINE: Readonly<Record<AggregateKind, (a: number, b: number) => number>> = {
  sum: add,
  avg: add,
  count: add,
  min: Math.min,
  max: Math.max,
  product: (a, b) => a * b,
};
