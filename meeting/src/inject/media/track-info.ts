/**
 * Tells the app how the engine runs the person's microphone and camera, beside what the page had asked for. Sizes,
 * rates and flags only: a device's name or id never leaves the page.
 */
import { quietly } from '../../engine-hooks';
import { post } from '../../frame';
import type { Flag, SettingsRecord } from '../../records';
import { ownSampleRate } from './audio-taps';

const REPEAT_MS = 10_000;

const described = new WeakSet<MediaStreamTrack>();
let lastMic = { text: '', at: 0 };
const cameraKeys = new WeakMap<MediaStreamTrack, string>();

/** Reports a microphone's settings, once per track. */
export function micInfo(track: MediaStreamTrack, live: number): void {
  if (described.has(track)) return;
  described.add(track);
  quietly(() => {
    const settings = track.getSettings();
    const asked = track.getConstraints();
    const record: SettingsRecord = {
      k: 'mic',
      n: live,
      sr: settings.sampleRate,
      ch: settings.channelCount,
      ec: flag(settings.echoCancellation),
      ns: flag(settings.noiseSuppression),
      agc: flag(settings.autoGainControl),
      ctx: ownSampleRate(),
      cec: wanted(asked.echoCancellation),
      cns: wanted(asked.noiseSuppression),
      cagc: wanted(asked.autoGainControl),
      cch: wanted(asked.channelCount),
      csr: wanted(asked.sampleRate),
    };
    const text = JSON.stringify(record);
    const now = Date.now();
    if (text === lastMic.text && now - lastMic.at < REPEAT_MS) return;
    lastMic = { text, at: now };
    post(record);
  });
}

/** Reports a camera's settings whenever they differ from the last time. */
export function camInfo(track: MediaStreamTrack, why: 'start' | 'change' | 'capped'): void {
  quietly(() => {
    const { width, height, fps, facing, resize } = cameraSettings(track);
    const asked: MediaTrackConstraints & { resizeMode?: string | object } = track.getConstraints();
    const constraints = {
      cw: wanted(asked.width) ?? '',
      ch: wanted(asked.height) ?? '',
      car: wanted(asked.aspectRatio) ?? '',
      crm: wanted(asked.resizeMode) ?? '',
    };
    const ori = screen.orientation?.type ?? '';
    const key = [width, height, fps, resize, ...Object.values(constraints), ori].join(' ');
    if (cameraKeys.get(track) === key) return;
    cameraKeys.set(track, key);
    post({ k: 'cam', why, w: width, h: height, fps, fm: facing, rm: resize, ...constraints, ori });
  });
}

export function cameraSettings(track: MediaStreamTrack) {
  const settings: MediaTrackSettings & { resizeMode?: unknown } = track.getSettings();
  return {
    width: Math.round(settings.width ?? 0),
    height: Math.round(settings.height ?? 0),
    fps: Math.round(settings.frameRate ?? 0),
    facing: settings.facingMode ?? '',
    resize: typeof settings.resizeMode === 'string' ? settings.resizeMode : '',
  };
}

/** 1 or 0 for a setting. Newer engines name a kind of echo cancellation in place of true. */
const flag = (value: boolean | string | undefined): Flag | undefined =>
  value === undefined ? undefined : value ? 1 : 0;

/** A constraint as text: the value itself, or its exact, ideal, least and greatest value. */
function wanted(constraint: string | number | boolean | object | undefined): string | undefined {
  if (typeof constraint !== 'object') return constraint?.toString();
  const { exact, ideal, min, max }: Readonly<Record<string, unknown>> = { ...constraint };
  return [exact, ideal, min, max].join('/');
}
