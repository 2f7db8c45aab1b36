/** How loud a stream is, as a number that a meter shows. In silence it costs next to nothing. */
import { clamp } from '@/domain/numbers';
import { createInputOnlyAudioContext, tellOfAudio } from './input-only-audio';

const QUIETEST_DB = -60;
const LOUDEST_DB = -12;

/** 0 for silence to 1 for a loud voice. */
export function levelFromRms(rms: number): number {
  if (!(rms > 0)) return 0;
  return clamp((20 * Math.log10(rms) - QUIETEST_DB) / (LOUDEST_DB - QUIETEST_DB), 0, 1);
}

export function rmsOf(samples: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < samples.length; i += 1) sum += (samples[i] ?? 0) ** 2;
  return samples.length > 0 ? Math.sqrt(sum / samples.length) : 0;
}

export function loudestOf(channels: readonly Float32Array[]): Float32Array {
  const [first = new Float32Array(), ...others] = channels;
  return others.reduce((loudest, samples) => (rmsOf(samples) > rmsOf(loudest) ? samples : loudest), first);
}

const RISE_MS = 30;
const FALL_MS = 150;
const INAUDIBLE = 0.02;

/** Rises fast and falls slowly, as the eye expects of a meter. */
export function smoothLevel(current: number, target: number, elapsedMs: number): number {
  const pace = target > current ? RISE_MS : FALL_MS;
  const next = current + (target - current) * (1 - Math.exp(-Math.max(0, elapsedMs) / pace));
  return target === 0 && next < INAUDIBLE ? 0 : next;
}

export interface MicLevelReader {
  /** The root mean square of the latest 2048 samples, 0 to 1. */
  readonly read: () => number;
  /** False until the browser lets it run, for which it may wait for a click on the page. All reads as silence till then. */
  readonly isListening: () => boolean;
  readonly close: () => void;
}

/** Null where the browser can't listen without a loudspeaker. `onFailure` tells that an open reader has closed itself. */
export function createMicLevelReader(stream: MediaStream, onFailure?: () => void): MicLevelReader | null {
  let context: AudioContext | undefined;
  try {
    context = createInputOnlyAudioContext();
    return readerIn(context, stream, onFailure);
  } catch (failure) {
    context?.close().catch(() => undefined);
    tellOfAudio('Microphone level monitor unavailable', failure);
    return null;
  }
}

function readerIn(context: AudioContext, stream: MediaStream, onFailure?: () => void): MicLevelReader {
  const analyser = new AnalyserNode(context, { fftSize: 2048 });
  const source = new MediaStreamAudioSourceNode(context, { mediaStream: stream });
  source.connect(analyser);
  const samples = new Float32Array(analyser.fftSize);
  let isClosed = false;
  const close = () => {
    if (isClosed) return;
    isClosed = true;
    source.disconnect();
    context.close().catch((failure: unknown) => tellOfAudio('Microphone level cleanup failed', failure));
  };
  context.resume().catch((failure: unknown) => {
    if (isClosed) return;
    tellOfAudio('Microphone level monitor could not start', failure);
    close();
    onFailure?.();
  });
  return {
    read() {
      analyser.getFloatTimeDomainData(samples);
      return rmsOf(samples);
    },
    isListening: () => context.state === 'running',
    close,
  };
}

/** Gets each level with its time, and answers true to be called in silence, too. */
type OnLevel = (level: number, time?: number) => boolean | void;

/** Twenty pictures a second look smooth. With each frame, two meters would keep a slow machine busy. */
const PICTURE_MS = 50;

/** Reports the microphone's level until the returned function is called; at the end once more, with 0 and no time. */
export function watchMicLevel(stream: MediaStream, onLevel: OnLevel): () => void {
  let level = 0;
  let lastTime: number | undefined;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    if (isOver) return;
    isOver = true;
    clearTimeout(timer);
    reader?.close();
    onLevel(0);
  };
  const reader = createMicLevelReader(stream, stop);
  if (!reader) {
    stop();
    return stop;
  }

  const next = (step: () => void) => {
    timer = setTimeout(step, PICTURE_MS);
  };
  const tick = () => {
    const time = performance.now();
    level = smoothLevel(level, levelFromRms(reader.read()), time - (lastTime ?? time - PICTURE_MS));
    lastTime = time;
    const goesOn = onLevel(level, time) === true;
    if (!isOver) next(level === 0 && !goesOn ? listen : tick);
  };
  const listen = () => {
    if (levelFromRms(reader.read()) === 0) return next(listen);
    lastTime = undefined;
    tick();
  };
  next(tick);
  return stop;
}

export interface LevelWindow {
  readonly push: (time: number, level: number) => void;
  /** The level at that time, or 0 before the first that is remembered. */
  readonly at: (time: number) => number;
  readonly clear: () => void;
}

/** The levels of a moment, for bars that trail one another. */
export function createLevelWindow(spanMs = 1200): LevelWindow {
  const samples: { readonly time: number; readonly level: number }[] = [];
  return {
    push(time, level) {
      samples.push({ time, level });
      while (samples.length > 1 && time - (samples[0]?.time ?? time) > spanMs) samples.shift();
    },
    at: (time) => samples.findLast((sample) => sample.time <= time)?.level ?? 0,
    clear: () => void samples.splice(0),
  };
}
