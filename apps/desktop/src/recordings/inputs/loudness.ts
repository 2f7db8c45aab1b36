/** What counts as sound. Levels are root mean squares, as `createMicLevelReader` gives them; 0 is digital silence. */

export const levelOf = (decibels: number): number => 10 ** (decibels / 20);

/** A microphone that works gives more than this in the stillest room. */
export const ANY_SOUND = levelOf(-75);
/** The computer plays something that people hear. */
export const AUDIBLE = levelOf(-50);
/** A voice on the microphone of a dictation. */
export const VOICE = levelOf(-35);
/** The person speaks into the microphone of a meeting. */
export const SPEAKS = levelOf(-30);

/** True once something has lasted that long; nothing hasn't begun. */
export function hasLasted(since: number | undefined, ms: number, now: number): since is number {
  return since !== undefined && now - since >= ms;
}
