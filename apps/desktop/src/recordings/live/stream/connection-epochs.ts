/**
 * One timeline for a whole capture. Each stream of the server counts its speakers, times, turns and segments from the beginning; here
 * they become those of the capture, so that what comes later stands behind what came before, and nothing has the same id twice.
 */
import { isNumber } from './live-protocol';

interface Epochs {
  /** -1 before the first. */
  readonly epoch: number;
  readonly speakerOffset: number;
  readonly maxSpeaker: number;
  readonly timeOffset: number;
  /** On the timeline: what a stream hears before, the one before it may have heard, too. */
  readonly heardUntil: number;
  /** In the server's time; -1 before the first text. */
  readonly maxEnd: number;
  /** Sound that the server never got, by the server's time at which it is missing. */
  readonly holes: readonly { readonly at: number; readonly ms: number }[];
  readonly capturedEnd: number;
}

const START: Epochs = {
  epoch: -1,
  speakerOffset: 0,
  maxSpeaker: -1,
  timeOffset: 0,
  heardUntil: 0,
  maxEnd: -1,
  holes: [],
  capturedEnd: 0,
};

let state = START;

/** For a capture that starts. One that was paused goes on with its timeline. */
export function resetConnectionEpochs(): void {
  state = START;
}

/** For a new stream of the server, not for one that goes on over another line. */
export function beginConnectionEpoch(): void {
  const { epoch, speakerOffset, maxSpeaker, timeOffset, maxEnd } = state;
  state = {
    ...state,
    epoch: epoch + 1,
    speakerOffset: speakerOffset + maxSpeaker + 1,
    maxSpeaker: -1,
    timeOffset: timeOffset + (maxEnd < 0 ? 0 : maxEnd + holesBefore(maxEnd, true)),
    maxEnd: -1,
    holes: [],
  };
}

/** The new stream's sound begins there. */
export function raiseTimeOffset(timelineMs: number): void {
  const timeOffset = Math.max(state.timeOffset, timelineMs);
  state = { ...state, timeOffset, heardUntil: timeOffset + Math.max(0, state.timeOffset - timelineMs) };
}

/** Moves later times of the server by so much; earlier ones stay. */
export function addTimeHole(serverMs: number, ms: number): void {
  state = { ...state, holes: [...state.holes, { at: serverMs, ms }] };
}

export function noteCapturedEnd(timelineMs: number): void {
  if (timelineMs > state.capturedEnd) state = { ...state, capturedEnd: timelineMs };
}

export function timelineEndMs(): number {
  const { timeOffset, maxEnd, capturedEnd } = state;
  return Math.max(timeOffset + Math.max(0, maxEnd) + holesBefore(maxEnd, true), capturedEnd);
}

export function mapSpeaker(speaker: unknown): number | undefined {
  if (!isNumber(speaker)) return undefined;
  if (speaker > state.maxSpeaker) state = { ...state, maxSpeaker: speaker };
  return speaker + state.speakerOffset;
}

/** `endsSpan` is true for the end of a text that is kept; the next stream's texts come after it. */
export function mapStreamTime(time: unknown, endsSpan = false): number | undefined {
  if (!isNumber(time)) return undefined;
  if (endsSpan && time > state.maxEnd) state = { ...state, maxEnd: time };
  return time + state.timeOffset + holesBefore(time, endsSpan);
}

const TURNS_OF_AN_EPOCH = 1_000_000_000_000;

export function mapTurnOrder(turn: unknown): number | undefined {
  return isNumber(turn) ? state.epoch * TURNS_OF_AN_EPOCH + turn : undefined;
}

export function mapSegmentId(id: unknown): string | undefined {
  return typeof id === 'string' && id ? `${state.epoch}-${id}` : undefined;
}

/** Whether nobody has written down yet what was said there. For times of the stream that is there now. */
export function isNewSound(startMs: number): boolean {
  return startMs >= state.heardUntil;
}

/** Whether one stream gave both ids. What it hears, it hears once. */
export function areOfOneStream(one: string | null | undefined, other: string | null | undefined): boolean {
  return !!one && !!other && one.split('-', 1)[0] === other.split('-', 1)[0];
}

/** A text that ends right where sound is missing lies before it. */
function holesBefore(time: number, isEnd: boolean): number {
  const before = state.holes.filter(({ at }) => (isEnd ? at < time : at <= time));
  return before.reduce((sum, { ms }) => sum + ms, 0);
}
