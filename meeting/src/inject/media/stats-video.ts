/**
 * Every ten seconds: which pictures really leave and arrive, and what they cost the phone. Told when their shape has
 * changed, else once a minute.
 */
import { post } from '../../frame';
import type { VideoLayer, VideoRecord } from '../../records';
import { connections } from './page-media';
import { isMedia, numberIn, readStats, type Stat, wordIn } from './stats';

const REPEAT_MS = 60_000;

interface Counts {
  readonly frames: number;
  readonly seconds: number;
  readonly dropped: number;
}

interface Gained {
  readonly frames: number;
  readonly dropped: number;
  /** Per frame, -1 when it can't be told. */
  readonly ms: number;
}

let counts: ReadonlyMap<string, Counts> = new Map();
let last = { shape: '', at: 0 };

export async function tellVideo(): Promise<void> {
  const record = await video();
  if (!record) return;
  const shape = shapeOf(record);
  const now = Date.now();
  if (shape === last.shape && now - last.at < REPEAT_MS) return;
  last = { shape, at: now };
  post(record);
}

/** The figures of the pictures sent and received; undefined when none is running. */
async function video(): Promise<VideoRecord | undefined> {
  if (connections.length === 0) return undefined;
  const stats = await readStats();
  const before = counts;
  const running = (type: string, work: 'encode' | 'decode') =>
    stats
      .filter((stat) => isMedia(stat, type, 'video'))
      .map((stat) => ({ stat, now: countsOf(stat, work) }))
      .map(({ stat, now }) => ({ stat, now, gained: gain(now, before.get(stat.key)) }));
  const outbound = running('outbound-rtp', 'encode');
  const inbound = running('inbound-rtp', 'decode');
  // What is no longer reported is forgotten with this.
  counts = new Map([...outbound, ...inbound].map(({ stat, now }) => [stat.key, now]));

  const isRunning = ({ stat, gained }: { stat: Stat; gained: Gained }) =>
    gained.frames > 0 && (numberIn(stat, 'frameWidth') ?? 0) > 0;
  const layers = outbound
    .filter(isRunning)
    .map(({ stat, gained }) => layerOf(stat, gained, stats))
    .sort((a, b) => a.w - b.w || a.h - b.h);
  const received = inbound.filter(isRunning);
  if (layers.length === 0 && received.length === 0) return undefined;

  const sizes = received.map(({ stat }) => sizeOf(stat)).sort((a, b) => b.w * b.h - a.w * a.h);
  const costs = received.map(({ gained }) => gained.ms).filter((ms) => ms !== -1);
  const wide = window.__qvPillarbox;
  return {
    k: 'vid',
    l: layers.slice(0, 4),
    n: layers.length,
    src: sourceOf(stats),
    rn: received.length,
    rf: Math.round(sum(received.map(({ stat }) => numberIn(stat, 'framesPerSecond') ?? 0))),
    rms: costs.length > 0 ? tenths(sum(costs) / costs.length) : -1,
    rw: sizes[0]?.w ?? 0,
    rh: sizes[0]?.h ?? 0,
    rd: sum(received.map(({ gained }) => Math.max(0, gained.dropped))),
    pb: wide?.out ? `${wide.out}@${Math.round(wide.fps)}` : '',
    pi: wide && wide.idle > 0 ? 1 : 0,
  };
}

function countsOf(stat: Stat, work: 'encode' | 'decode'): Counts {
  return {
    frames: numberIn(stat, work === 'encode' ? 'framesEncoded' : 'framesDecoded') ?? 0,
    seconds: numberIn(stat, work === 'encode' ? 'totalEncodeTime' : 'totalDecodeTime') ?? 0,
    dropped: numberIn(stat, 'framesDropped') ?? 0,
  };
}

function gain(now: Counts, before: Counts = { frames: 0, seconds: 0, dropped: 0 }): Gained {
  const frames = now.frames - before.frames;
  const seconds = now.seconds - before.seconds;
  return {
    frames,
    dropped: now.dropped - before.dropped,
    ms: frames > 0 && seconds >= 0 ? tenths((seconds / frames) * 1000) : -1,
  };
}

function layerOf(stat: Stat, { ms }: Gained, stats: readonly Stat[]): VideoLayer {
  return {
    r: wordIn(stat, 'rid'),
    ...sizeOf(stat),
    fps: Math.round(numberIn(stat, 'framesPerSecond') ?? 0),
    ms,
    c: codecOf(stat, stats),
    e: wordIn(stat, 'encoderImplementation'),
  };
}

function codecOf(stat: Stat, stats: readonly Stat[]): string {
  const [connection] = stat.key.split(' ', 1);
  const codec = stats.find(({ key }) => key === `${connection} ${wordIn(stat, 'codecId')}`);
  return codec ? wordIn(codec, 'mimeType').replace(/^video\//i, '') : '';
}

function sourceOf(stats: readonly Stat[]): string {
  const source = stats.findLast((stat) => isMedia(stat, 'media-source', 'video') && numberIn(stat, 'width'));
  if (!source) return '';
  const [width, height, fps] = ['width', 'height', 'framesPerSecond'].map((name) => numberIn(source, name) ?? 0);
  return `${width}x${height}@${Math.round(fps ?? 0)}`;
}

/** The values that the app hears of at once when they change. Frame rates aren't among them, for they always change. */
function shapeOf({ l, n, src, rn, pb, pi }: VideoRecord): string {
  const layers = l.map(({ w, h, c, e }) => `${w}x${h}${c}${e}`).join(',');
  return [layers, n, src.replace(/@.*/, ''), rn, `${pb}${pi}`].join('|');
}

const sizeOf = (stat: Stat) => ({ w: numberIn(stat, 'frameWidth') ?? 0, h: numberIn(stat, 'frameHeight') ?? 0 });

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

const tenths = (value: number) => Math.round(value * 10) / 10;
