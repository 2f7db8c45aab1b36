/** Runs work that nobody waits for in a moment without anything to do, or after so many milliseconds at the latest. */
export function whenIdle(work: () => void, withinMs: number): void {
  // Safari has no such moments.
  if ('requestIdleCallback' in window) requestIdleCallback(work, { timeout: withinMs });
  else work();
}
