/** When to say that nobody speaks in a meeting, which may be a forgotten one, or that its microphone is silent for long. */
import { hasLasted } from './loudness';

export interface NoVoiceTimer {
  readonly lastVoiceAt: number;
  readonly nextCheckAt: number;
}

const MINUTE_MS = 60_000;
const CHECK_MS = 15 * MINUTE_MS;

export function startNoVoiceTimer(now: number): NoVoiceTimer {
  return { lastVoiceAt: now, nextCheckAt: now + CHECK_MS };
}

export function snoozeTimer(timer: NoVoiceTimer, now: number): NoVoiceTimer {
  return { ...timer, nextCheckAt: now + CHECK_MS };
}

/** The minutes without a voice, when it is time to say so. Whoever says it snoozes the timer. */
export function minutesWithoutVoice({ lastVoiceAt, nextCheckAt }: NoVoiceTimer, now: number): number | undefined {
  return now < nextCheckAt ? undefined : Math.max(1, Math.round((now - lastVoiceAt) / MINUTE_MS));
}

/** Outside the window it is said after 15, 30 and 60 minutes, and then every hour. `last` is when it was said before. */
export function isTimeToSayOutside(minutes: number, last: number): boolean {
  return minutes >= ([15, 30, 60].find((step) => step > last) ?? last + 60);
}

const LONG_SILENCE_MS = 180_000;
const REPEAT_MS = 600_000;

/** The minutes of a silence that is long enough to be told in minutes. */
export function longSilenceMinutes(since: number | undefined, now: number): number | null {
  return hasLasted(since, LONG_SILENCE_MS, now) ? Math.floor((now - since) / MINUTE_MS) : null;
}

export function mayRepeat(lastAt: number | undefined, now: number): boolean {
  return lastAt === undefined || hasLasted(lastAt, REPEAT_MS, now);
}
