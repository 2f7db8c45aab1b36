/** Reads single values of the backend's records, which may hold anything. */

/** Empty for what is neither a text nor a number. */
export function textOf(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/** A time in milliseconds as ISO text. What is no time gives that of the epoch. */
export function isoTimestamp(value: unknown): string {
  const time = new Date(Number(value ?? Number.NaN));
  return (Number.isFinite(time.getTime()) ? time : new Date(0)).toISOString();
}
