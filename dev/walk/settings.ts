/**
 * Which walks are taken. Usually the same ones each time, so that a failure means the change at hand. By hand `WALK_SEED=7` takes one
 * again, `WALK_SEED=1-40` many, and `WALK_STEPS=200` longer ones.
 */

export function walkedSeeds(...usual: readonly number[]): readonly number[] {
  const [first, last = first] = (process.env['WALK_SEED'] ?? '').split('-', 2).map(Number);
  if (!first || !last) return usual;
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}

export function walkedSteps(usual: number): number {
  return Number(process.env['WALK_STEPS'] ?? usual);
}
