/** Long computations that stop between short steps, so that a page with other things to do goes on with them later. */

/** Ends each of its steps with a `yield`. Whoever loses interest just drops it. */
export type Resumable<Result> = Generator<undefined, Result, undefined>;

/** The result, or nothing when the time of `performance.now()` comes first: the next call goes on from there. */
export function advanceUntil<Result>(computation: Resumable<Result>, deadline: number): Result | undefined {
  while (performance.now() < deadline) {
    const step = computation.next();
    if (step.done) return step.value;
  }
  return undefined;
}
