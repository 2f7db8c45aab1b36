/** Durations as people read them. Fractions are dropped, and what is no positive number counts as 0. */

/** "1:02:05", or "2:05" under an hour. */
export function formatClockDuration(seconds: number): string {
  const whole = wholeNumber(seconds);
  if (whole < 3600) return formatMinutesSeconds(whole);
  return `${Math.floor(whole / 3600)}:${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}`;
}

/** "62:05": the minutes go on counting after an hour. */
export function formatMinutesSeconds(seconds: number): string {
  const whole = wholeNumber(seconds);
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
}

export function formatMsClock(milliseconds: number): string {
  return formatMinutesSeconds(milliseconds / 1000);
}

/** "1 h 02 min", or "2 min" under an hour; at least one minute. */
export function formatHoursMinutes(milliseconds: number): string {
  const minutes = Math.max(wholeNumber(milliseconds / 60_000), 1);
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} h ${twoDigits(minutes % 60)} min`;
}

function wholeNumber(value: number): number {
  return Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
