/** The time of the watches on this page. It can run faster, so that nobody waits for the hours in which they are silent. */
let speed = 1;
let changedAt = 0;
let before = 0;

export const now = () => before + (performance.now() - changedAt) * speed;

export function runClock(times: number): void {
  [before, changedAt, speed] = [now(), performance.now(), times];
}
