/**
 * The app's request to switch the microphone on, and the watch that follows its answer: for a while the page may switch
 * it off again by itself. Whatever the person does meanwhile wins.
 */
import { post } from '../../frame';
import type { Tri } from '../../records';

export interface MicRequest {
  readonly was: Tri;
  taps: number;
  /** The microphone was seen off since the request began. */
  wentOff: boolean;
}

const WATCH_MS = 10_000;

let running: MicRequest | undefined;
let watchedUntil = 0;

export const isRunning = (request: MicRequest) => running === request;

/** Only one runs at a time; none is answered when another already does. */
export function beginMicRequest(was: Tri): MicRequest | undefined {
  if (running) return undefined;
  watchedUntil = 0;
  running = { was, taps: 0, wentOff: false };
  return running;
}

export function endMicRequest(thenWatch: boolean): void {
  running = undefined;
  watchedUntil = thenWatch ? Date.now() + WATCH_MS : 0;
}

/** The person decided otherwise. */
export function cancelMicRequest(): void {
  watchedUntil = 0;
  if (!running) return;
  const { was, taps } = running;
  running = undefined;
  post({ k: 'unmute', r: 'cancelled', was, now: -1, taps });
}

/** Called by every report with what it read. */
export function noticeLateOff(muted: Tri): void {
  if (Date.now() > watchedUntil) watchedUntil = 0;
  if (!watchedUntil || running || muted !== 1) return;
  watchedUntil = 0;
  post({ k: 'unmute', r: 'off', was: 0, now: 1, taps: 0, late: 1 });
}
