/**
 * For Node tests of what sends sound while it is recorded: the test feeds the samples, as fast as it likes, and the clock goes with
 * them. Lines are real ones to a cloud in the same process. A test puts `fedCapture` in the place of the capture in "pcm-capture", and
 * `loudnessModel` in that of "voice-model".
 */
import { setMaxListeners } from 'node:events';
import { createHash } from 'node:crypto';
import { onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { floatToPcm16 } from '@host-shared/pcm-wave';
import type { PcmCapture, PcmCaptureOptions } from '@/recordings/audio/pcm-capture';
import { startCloud } from '../../cloud/server';
import { type RecordingHost, recordingHost } from '../../host/recording-host';
import { NUMBER_WORDS } from '../../sound/numbers';
import { numbersSamples, RECORDING_RATE } from '../../sound/recording';

let listening: PcmCaptureOptions | undefined;

export const fedCapture = {
  createPcmCapture: (): PcmCapture => ({
    start: (options) => void (listening = options),
    stop: () => void (listening = undefined),
  }),
};

/** Takes whatever is loud for a voice. */
export const loudnessModel = {
  VOICE_MODEL_RATE: RECORDING_RATE,
  runSileroVad: async (samples: Float32Array) => [samples.some((sample) => Math.abs(sample) > 0.05) ? 1 : 0],
};

const BLOCK = 1024;
/** So many turns a line may take to open before the clock goes on. */
const OPENING_TURNS = 2000;

export interface FedSound {
  readonly cloud: Awaited<ReturnType<typeof startCloud>>;
  readonly host: RecordingHost;
  /** The address of a live socket. */
  readonly address: (path: string) => string;
  /** Spoken numbers go on where the last ones ended; 0 is as quiet as a room at night. */
  readonly speak: (seconds: number, options?: { readonly volume?: 0 | 1; readonly isSlow?: boolean }) => Promise<void>;
  /** Without a clock: faster than anybody could speak. */
  readonly rush: (seconds: number) => Promise<void>;
  /** What was captured until now, by the second in which each word was said. */
  readonly said: ReadonlyMap<number, string>;
  /** What was to be heard then, on the monotonic clock. */
  readonly between: (fromMs: number, toMs: number) => Int16Array;
  /** Of all that was fed, as plain samples. */
  readonly sha256: () => string;
  readonly setNetwork: (isThere: boolean) => void;
  readonly pass: (ms: number) => Promise<void>;
  readonly until: (condition: () => unknown) => Promise<void>;
}

interface FedSoundOptions {
  /** How far the person counts before they begin anew. */
  readonly words?: number;
  /** The second channel says everything a second after the first. */
  readonly isSecondLate?: boolean;
}

export async function feedSound({
  words = NUMBER_WORDS.length,
  isSecondLate = false,
}: FedSoundOptions = {}): Promise<FedSound> {
  const cloud = await startCloud();
  const host = recordingHost();
  const page = Object.assign(new EventTarget(), { quenvarlis: host.bridge });
  // Each record of the account listens there, and Node warns of more than ten.
  setMaxListeners(0, page);
  const opening = new Set<WebSocket>();
  let isThere = true;
  class Line extends WebSocket {
    constructor(url: string, protocols: string[]) {
      super(isThere ? url : 'ws://127.0.0.1:1', protocols);
      opening.add(this);
      const settle = () => opening.delete(this);
      this.addEventListener('message', settle);
      this.addEventListener('close', settle);
    }
  }
  vi.stubGlobal('window', page);
  vi.stubGlobal('WebSocket', Line);
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
  });
  const turn = () => new Promise((resolve) => setImmediate(resolve));
  onTestFinished(async () => {
    // While the clock is still held: who hears that the line is gone would try again after the test.
    await cloud.close();
    for (let turns = 0; turns < 20; turns += 1) await turn();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  const said = new Map<number, string>();
  let at = 0;
  const samplesOf = (seconds: number, volume: number): Float32Array => {
    const first = Math.round(at / RECORDING_RATE);
    const samples = numbersSamples({ seconds, first, words });
    for (let second = 0; volume > 0 && second < seconds; second += 1) {
      said.set(first + second, NUMBER_WORDS[(first + second) % words] ?? '');
    }
    at += samples.length;
    return Float32Array.from(samples, (sample) => (volume * sample) / 32_768);
  };
  const hash = createHash('sha256');
  const heard: { readonly at: number; readonly samples: Float32Array }[] = [];
  let held: Float32Array | undefined;
  const secondOf = (samples: Float32Array, rate: number) => {
    if (!isSecondLate) return samples;
    held ??= new Float32Array(rate);
    const all = new Float32Array(held.length + samples.length);
    all.set(held);
    all.set(samples, held.length);
    held = all.slice(samples.length);
    return all.slice(0, samples.length);
  };
  const feed = (samples: Float32Array) => {
    heard.push({ at: performance.now(), samples });
    const rate = listening?.targetSampleRate ?? RECORDING_RATE;
    const length = Math.round((samples.length * rate) / RECORDING_RATE);
    const copy = Float32Array.from({ length }, (_, i) => samples[Math.floor((i * RECORDING_RATE) / rate)] ?? 0);
    hash.update(new Uint8Array(floatToPcm16(copy)));
    if (listening?.onChannels && listening.channels === 2) listening.onChannels([copy, secondOf(copy, rate)]);
    else listening?.onChunk?.(copy);
  };
  const pass = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    for (let turns = 0; turns < 3; turns += 1) await turn();
  };
  return {
    cloud,
    host,
    address: (path) => cloud.url.replace('http', 'ws').replace('cloud.localhost', '127.0.0.1') + path,
    async speak(seconds, { volume = 1, isSlow = false } = {}) {
      const samples = samplesOf(seconds, volume);
      for (let from = 0; from < samples.length; from += BLOCK) {
        const block = samples.subarray(from, from + BLOCK);
        feed(block);
        await pass((block.length / RECORDING_RATE) * 1000);
        // However busy this machine is, a line opens within a block. The clock waits meanwhile, or the sound would fall behind it.
        for (let turns = 0; !isSlow && opening.size > 0; turns += 1) await pass(turns < OPENING_TURNS ? 0 : 1);
      }
    },
    async rush(seconds) {
      const samples = samplesOf(seconds, 1);
      for (let from = 0; from < samples.length; from += BLOCK) feed(samples.subarray(from, from + BLOCK));
      await turn();
    },
    said,
    between(fromMs, toMs) {
      const placeOf = (ms: number) => Math.round((ms * RECORDING_RATE) / 1000);
      const sound = new Int16Array(Math.max(0, placeOf(toMs - fromMs)));
      for (const { at: begin, samples } of heard) {
        const place = placeOf(begin - fromMs);
        for (let i = Math.max(0, -place); i < samples.length && place + i < sound.length; i += 1) {
          sound[place + i] = (samples[i] ?? 0) * 32_767;
        }
      }
      return sound;
    },
    sha256: () => hash.copy().digest('hex'),
    setNetwork(isNowThere) {
      isThere = isNowThere;
      if (!isNowThere) cloud.liveSound.order({ kind: 'cut' });
      else page.dispatchEvent(new Event('online'));
    },
    pass,
    async until(condition) {
      while (!condition()) await pass(1);
    },
  };
}
