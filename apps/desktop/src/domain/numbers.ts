/** Keeps numbers within bounds and on steps. */

export function clamp(value: number, min: number, max: number): number {
  return Math.min(Math.max(value, min), max);
}

/** To the nearest twentieth; dividing last keeps 0.15 from becoming 0.15000000000000002. */
export function roundToTwentieth(value: number): number {
  return Math.round(value * 20) / 20;
}
