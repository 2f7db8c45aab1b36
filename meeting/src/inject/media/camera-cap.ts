/**
 * Lowers the camera's frame rate as the phone heats up, because the engine opens it at its highest rate and passes on
 * every frame. Only while the call shows: a cap on the entry page once led the meeting to refuse the camera.
 */
import { quietly } from '../../engine-hooks';
import { post } from '../../frame';
import { MAP } from '../page/control-maps';
import { reachable } from '../page/find-control';
import { isLive, tracks } from './page-media';
import { camInfo, cameraSettings } from './track-info';

const HIGHEST = 60;
const ATTEMPTS = 3;
/** Cameras report rates such as 29.97. */
const TOLERANCE = 0.5;

interface Capping {
  readonly cap: number;
  readonly attempts: number;
  readonly running: boolean;
  /** The last cap that the engine took, 0 before. */
  readonly applied: number;
}

let cap = 0;
const cappings = new WeakMap<MediaStreamTrack, Capping>();

export function heatCamera(fps: unknown): void {
  cap = Math.max(0, Math.min(HIGHEST, Number(fps) || 0));
  tracks.cameras.forEach(capCamera);
}

export function capCamera(track: MediaStreamTrack): void {
  if (cap === 0 || !isLive(track) || !reachable(MAP.controls.get('LEAVE'))) return;
  quietly(() => {
    const known = cappings.get(track);
    const before: Capping = known?.cap === cap ? known : { ...fresh(known), cap };
    const rate = track.getSettings().frameRate;
    if (before.running || before.attempts >= ATTEMPTS || !rate || !isDue(rate, before.applied)) return;
    void request(track, { ...before, attempts: before.attempts + 1, running: true });
  });
}

const fresh = (known: Capping | undefined) => ({
  attempts: 0,
  running: known?.running ?? false,
  applied: known?.applied ?? 0,
});

/** Whether a camera needs the new cap: it is too fast, or slowed down by an earlier one that was lower. */
const isDue = (rate: number, applied: number) =>
  rate > cap + TOLERANCE || (applied > 0 && applied < cap && rate < cap - TOLERANCE);

async function request(track: MediaStreamTrack, capping: Capping): Promise<void> {
  const { width, height, fps } = cameraSettings(track);
  cappings.set(track, capping);
  try {
    await track.applyConstraints(cappedConstraints(track, capping.cap));
    cappings.set(track, { ...capping, running: false, applied: capping.cap });
    camInfo(track, 'capped');
  } catch (refusal) {
    cappings.set(track, { ...capping, running: false });
    const name = refusal instanceof Error || refusal instanceof DOMException ? refusal.name : '';
    post({ k: 'cam', why: 'cap-refused', w: width, h: height, fps, ql: name.slice(0, 24) });
  }
}

/**
 * The track's constraints with a lower frame rate, and without sizes: with this resize mode they would crop the
 * picture, and engines read them in either orientation.
 */
function cappedConstraints(track: MediaStreamTrack, fps: number): MediaTrackConstraints {
  const { width: _width, height: _height, aspectRatio: _ratio, advanced: _advanced, ...rest } = track.getConstraints();
  return Object.assign(rest, { frameRate: { max: fps }, resizeMode: 'crop-and-scale' });
}
