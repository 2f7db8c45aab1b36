/**
 * Decides for every sender of a camera whether the wide picture goes out in its place. The camera comes back the moment
 * it stands wide, stops, is switched off, or anything about the picture fails.
 */
import { type Composition, compose, dispose, tend } from './composition';
import { noteFailure, state } from './state';
import { steer } from './steering';

interface Entry {
  readonly sender: RTCRtpSender;
  readonly camera: MediaStreamTrack;
  composition: Composition | undefined;
  /** The sender sends the wide picture. */
  on: boolean;
}

const WATCH_MS = 1000;

/** The engine's own, taken before it is wrapped for the page. */
const engineReplaceTrack: RTCRtpSender['replaceTrack'] | undefined = Reflect.get(
  window.RTCRtpSender?.prototype ?? {},
  'replaceTrack',
);

let entries: readonly Entry[] = [];
const compositions = new Map<MediaStreamTrack, Composition>();
/** Never tried again: a camera that was switched comes as a new track. */
const failed = new WeakSet<MediaStreamTrack>();
let timer: number | undefined;

/** The page gave this sender a track. */
export function note(sender: RTCRtpSender, track: MediaStreamTrack | null): void {
  if (entries.some((entry) => entry.sender === sender && entry.camera === track)) return;
  forget(sender);
  if (track?.kind !== 'video') return;
  entries = [...entries, { sender, camera: track, composition: undefined, on: false }];
  timer ??= window.setInterval(watch, WATCH_MS);
  setTimeout(watch);
}

export function forget(sender: RTCRtpSender): void {
  const entry = entries.find((other) => other.sender === sender);
  if (!entry) return;
  entries = entries.filter((other) => other !== entry);
  drop(entry);
  if (entries.length === 0) {
    clearInterval(timer);
    timer = undefined;
  }
  updateState();
}

/** The composed picture that a sender must send in place of the page's track; undefined while it has none. */
export function pictureFor(sender: RTCRtpSender): MediaStreamTrack | undefined {
  return entries.find((entry) => entry.sender === sender && entry.on)?.composition?.picture?.track;
}

export function watch(): void {
  for (const entry of entries) follow(entry);
  for (const composition of compositions.values()) {
    const senders = entries.filter((entry) => entry.on && entry.composition === composition);
    if (senders.length > 0) {
      steer(
        composition,
        senders.map(({ sender }) => sender),
      );
    }
  }
  updateState();
}

export const drawnCompositions = () => [...compositions.values()].filter(({ drawing }) => drawing);

export function updateState(): void {
  const on = entries.filter((entry) => entry.on);
  const canvas = on[0]?.composition?.picture?.canvas;
  state.on = on.length;
  state.out = canvas ? `${canvas.width}x${canvas.height}` : '';
  state.idle = on.filter(({ composition }) => composition?.idle).length;
}

function follow(entry: Entry): void {
  const { camera, sender } = entry;
  const isReady = isWanted(camera) && tended(entry);
  if (isReady !== entry.on) {
    entry.on = isReady;
    swap(entry);
  }
  if (!isWanted(camera)) drop(entry);
  if (camera.readyState === 'ended' || failed.has(camera)) forget(sender);
}

const isWanted = (camera: MediaStreamTrack) =>
  camera.readyState === 'live' && camera.enabled && !camera.muted && !document.hidden && !failed.has(camera);

function tended(entry: Entry): boolean {
  try {
    return tend((entry.composition ??= attach(entry.camera)));
  } catch (error) {
    markFailed(entry.camera, error);
    return false;
  }
}

function attach(camera: MediaStreamTrack): Composition {
  const composition = compositions.get(camera) ?? compose(camera, { changed: watch, failed: failedWhileDrawing });
  compositions.set(camera, composition);
  composition.users += 1;
  return composition;
}

function drop(entry: Entry): void {
  const { composition, camera } = entry;
  entry.composition = undefined;
  entry.on = false;
  if (!composition) return;
  composition.users -= 1;
  if (composition.users > 0) return;
  compositions.delete(camera);
  dispose(composition);
}

function swap(entry: Entry): void {
  const { sender, camera } = entry;
  const track = entry.on ? pictureFor(sender) : camera;
  state.swaps += 1;
  engineReplaceTrack?.call(sender, track ?? camera).catch(() => {
    if (entries.includes(entry)) forget(sender);
  });
}

function markFailed(camera: MediaStreamTrack, error: unknown): void {
  failed.add(camera);
  noteFailure(error);
}

function failedWhileDrawing(camera: MediaStreamTrack, error: unknown): void {
  markFailed(camera, error);
  watch();
}
