/**
 * The wide picture of one upright camera: its frames drawn between dark bands on a canvas. The person can't see what
 * the others get, so a picture counts as ready only once a frame is drawn and a test player has received one.
 */
import { placeFrame, type Sizing, sizeInForce } from './canvas-size';
import { heat, state } from './state';

interface Picture {
  readonly canvas: HTMLCanvasElement;
  readonly context: CanvasRenderingContext2D;
  readonly track: MediaStreamTrack;
}

/** What lasts from one start of the drawing to its end. */
interface Drawing {
  timer: number;
  rate: number;
  readonly since: number;
  frames: number;
  slow: number;
  /** Ticks in a row without a frame of the camera. */
  missed: number;
  place: (ReturnType<typeof placeFrame> & { readonly frame: string }) | undefined;
  probe: { readonly player: HTMLVideoElement; readonly from: number } | undefined;
}

export interface Composition {
  readonly camera: MediaStreamTrack;
  readonly player: HTMLVideoElement;
  readonly made: number;
  readonly events: CompositionEvents;
  /** How many senders use it. */
  users: number;
  picture: Picture | undefined;
  drawing: Drawing | undefined;
  proved: boolean;
  /** Drawn at half the rate for good, on a phone that is too slow. */
  halved: boolean;
  idle: boolean;
  sizing: Sizing;
}

interface CompositionEvents {
  /** Something has changed that the senders may have to follow. */
  changed(): void;
  failed(camera: MediaStreamTrack, error: unknown): void;
}

const SLOW_MS = 10;
const CHECK = 48;
const START_MS = 4000;
const IDLE_FPS = 1;
const DARK = 16;

/** The camera track of each canvas track. */
const cameras = new WeakMap<MediaStreamTrack, MediaStreamTrack>();

export const cameraOf = (track: MediaStreamTrack) => cameras.get(track);

export function compose(camera: MediaStreamTrack, events: CompositionEvents): Composition {
  const player = playerOf(camera);
  player.addEventListener('resize', () => events.changed());
  return {
    camera,
    player,
    made: performance.now(),
    events,
    users: 0,
    picture: undefined,
    drawing: undefined,
    proved: false,
    halved: false,
    idle: false,
    sizing: { index: 0, low: 0, full: 0 },
  };
}

/**
 * Starts and stops the drawing as the camera stands, and tells whether the wide picture can go out. The shape of the
 * frames decides, not the settings of the track, which some engines give in the other orientation.
 */
export function tend(composition: Composition): boolean {
  const { player } = composition;
  if (player.paused) play(player);
  const isUpright = player.videoHeight > player.videoWidth;
  if (isUpright && !composition.drawing) begin(composition);
  if (!isUpright) rest(composition);
  if (player.videoWidth === 0 && performance.now() - composition.made > START_MS) throw new Error('no picture');
  if (composition.drawing) prove(composition, composition.drawing);
  return isUpright && composition.proved && (composition.drawing?.frames ?? 0) > 0;
}

/** Stops drawing. The proof, the halving and the size stay for the next time. */
export function rest(composition: Composition): void {
  const { drawing } = composition;
  if (!drawing) return;
  clearInterval(drawing.timer);
  if (drawing.probe) release(drawing.probe.player);
  composition.drawing = undefined;
  composition.idle = false;
  composition.sizing = { index: composition.sizing.index, low: 0, full: 0 };
}

export function dispose(composition: Composition): void {
  rest(composition);
  composition.picture?.track.stop();
  release(composition.player);
}

/** Takes up a new rate: of the heat, of the halving, or of a picture that nobody takes. */
export function restart(composition: Composition): void {
  const { drawing } = composition;
  if (!drawing) return;
  clearInterval(drawing.timer);
  const rate = rateOf(composition);
  drawing.rate = rate;
  state.fps = rate;
  // Timers drop fractions, so that 41.7 ms would give a frame too many each second.
  drawing.timer = window.setInterval(() => tick(composition, drawing), Math.ceil(1000 / rate));
}

/** Sets the canvas to the size in force; the next frame repaints its bands. */
export function fit(composition: Composition): void {
  const { picture, drawing, sizing } = composition;
  const { width, height } = sizeInForce(sizing.index, heat.cap);
  if (!picture || (picture.canvas.width === width && picture.canvas.height === height)) return;
  Object.assign(picture.canvas, { width, height });
  if (drawing) drawing.place = undefined;
}

function begin(composition: Composition): void {
  composition.picture ??= paint(composition.camera);
  composition.drawing = {
    timer: 0,
    rate: 0,
    since: performance.now(),
    frames: 0,
    slow: 0,
    missed: 0,
    place: undefined,
    probe: undefined,
  };
  fit(composition);
  restart(composition);
}

function paint(camera: MediaStreamTrack): Picture {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, sizeInForce(0, { width: Infinity, height: Infinity }));
  // The encoder reads every frame back, which is slow from a canvas that the graphics chip holds.
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true });
  if (!context) throw new Error('no canvas');

  // Some ways of private browsing give a page blank or noisy pixels of its own canvas.
  context.fillRect(0, 0, 2, 2);
  const isDark = ({ data }: ImageData) => data.every((value, at) => at % 4 === 3 || value <= DARK);
  if (!isDark(context.getImageData(0, 0, 2, 2))) throw new Error('canvas blocked');

  const [track] = canvas.captureStream().getVideoTracks();
  if (!track) throw new Error('no canvas stream');
  cameras.set(track, camera);
  return { canvas, context, track };
}

/** Checks with a test player that the picture runs. Only once: a later player would be handed the last frame again. */
function prove(composition: Composition, drawing: Drawing): void {
  const track = composition.picture?.track;
  if (track?.readyState !== 'live') throw new Error('picture ended');
  if (composition.proved) return;
  drawing.probe ??= { player: playerOf(track), from: drawing.frames };
  const { player, from } = drawing.probe;
  if (player.videoWidth > 0) {
    release(player);
    drawing.probe = undefined;
    composition.proved = true;
  } else if (drawing.frames - from > CHECK) throw new Error('no frames');
}

function rateOf({ camera, halved, idle }: Composition): number {
  const rate = Math.min(heat.cap.fps, camera.getSettings().frameRate || heat.cap.fps) / (halved ? 2 : 1);
  return idle ? Math.min(IDLE_FPS, rate) : rate;
}

function tick(composition: Composition, drawing: Drawing): void {
  const { camera, events } = composition;
  if (camera.readyState !== 'live' || !camera.enabled) return events.changed();
  try {
    draw(composition, drawing);
  } catch (error) {
    events.failed(camera, error);
  }
}

function draw(composition: Composition, drawing: Drawing): void {
  const { player, picture } = composition;
  const frame = { width: player.videoWidth, height: player.videoHeight };
  if (!picture || frame.width === 0 || player.readyState < HTMLMediaElement.HAVE_CURRENT_DATA || player.paused) {
    drawing.missed += 1;
    if (drawing.missed * 1000 > START_MS * drawing.rate) throw new Error('no picture');
    return;
  }
  const started = performance.now();
  const { canvas, context } = picture;
  const size = `${frame.width}x${frame.height}`;
  if (drawing.place?.frame !== size) {
    drawing.place = { ...placeFrame(frame, canvas), frame: size };
    context.fillRect(0, 0, canvas.width, canvas.height);
    state.src = size;
  }
  const { x, y, width, height } = drawing.place;
  context.drawImage(player, x, y, width, height);
  drawing.missed = 0;
  drawing.frames += 1;
  drawn(composition, drawing, performance.now() - started);
}

function drawn(composition: Composition, drawing: Drawing, ms: number): void {
  state.frames += 1;
  state.ms += ms;
  if (drawing.frames === 1) setTimeout(() => composition.events.changed());
  if (ms > SLOW_MS) drawing.slow += 1;
  if (drawing.frames % CHECK !== 0) return;
  const isSlow = drawing.slow > CHECK / 2;
  drawing.slow = 0;
  if (!isSlow || composition.halved) return;
  composition.halved = true;
  restart(composition);
}

/** A video reports its size only once a frame has arrived, which makes it the test of a stream. */
function playerOf(track: MediaStreamTrack): HTMLVideoElement {
  const player = document.createElement('video');
  player.muted = true;
  player.playsInline = true;
  player.srcObject = new MediaStream([track]);
  play(player);
  return player;
}

/** Refused, it is paused, and the next look plays it again. */
function play(player: HTMLVideoElement): void {
  player.play().catch(() => undefined);
}

function release(player: HTMLVideoElement): void {
  player.srcObject = null;
}
