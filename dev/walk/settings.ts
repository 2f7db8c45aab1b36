/**
 * Which walks are taken. Usually the same ones each time, so that a failure means the change at hand. By hand `WALK_SEED=7` takes one
 * again, `WALK_SEED=1-40` many, and `WALK_STEPS=200` longer ones.
 */

/** Tests in a browser get it from those that run them. */
const ENVIRONMENT: Readonly<Record<string, string | undefined>> =
  typeof process === 'undefined' ? import.meta.env : process.env;

export function walkedSeeds(...usual: readonly number[]): readonly number[] {
  const [first, last = first] = (ENVIRONMENT['WALK_SEED'] ?? '').split('-', 2).map(Number);
  if (!first || !last) return usual;
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}

export function walkedSteps(usual: number): number {
  return Number(ENVIRONMENT['WALK_STEPS'] ?? usual);
}
