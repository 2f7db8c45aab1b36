/**
 * For Node tests of a whole live recording: inputs that can be lost, a recorder whose file shows which moments it holds, and a host
 * that keeps files as they were written. Goes with `feedSound`, whose clock all of it follows.
 */
import { vi } from 'vitest';
import type { SoundRoute, SoundTold } from '@/recordings/live/stream/sound-routes';
import type { RecordingHost } from '../../host/recording-host';

// Inputs

class PretendedTrack extends EventTarget {
  readonly kind = 'audio';
  readyState = 'live';
  /**
   * Dispatches no "ended" event, just as a real track says nothing when a script stops it.
   */
  stop(): void {
    this.readyState = 'ended';
  }
  getSettings(): MediaTrackSettings {
    return {};
  }
}

class PretendedStream extends EventTarget {
  readonly track = new PretendedTrack();
  get active(): boolean {
    return this.track.readyState === 'live';
  }
  getAudioTracks = () => [this.track];
  getTracks = () => [this.track];
}

/**
 * These four are shared by the route and the inputs, and they outlast a test. A reset restores the
 * device and the speed but leaves an open stream alone, which goes away with close().
 */
let opened: PretendedStream | undefined;
let told: SoundTold | undefined;
let isThere = true;
let openMs = 0;

/** Takes the place of the ways by which sound comes in. */
export const pretendedRoute: SoundRoute = {
  async open(_device, hooks, signal) {
    // Even at 0 ms this needs a turn of the timer. The checks come after the wait, so an abort or
    // an unplugging in the midst of a slow opening still makes it fail, and nothing is left open.
    await new Promise((resolve) => setTimeout(resolve, openMs));
    signal.throwIfAborted();
    if (!isThere) throw new DOMException('Requested device not found', 'NotFoundError');
    told = hooks;
    opened = new PretendedStream();
    return opened as unknown as MediaStream;
  },
  modeNow: () => 'mic',
  channels: () => 1,
  endsWithTracks: false,
  cancelWaits: () => undefined,
  async close() {
    opened?.track.stop();
    opened = undefined;
  },
};

export const inputs = {
  reset() {
    isThere = true;
    openMs = 0;
  },
  isOpen: () => opened !== undefined,
  /** So long an opening takes. */
  beSlow: (ms: number) => void (openMs = ms),
  unplug() {
    isThere = false;
    // The hooks of the last opening are kept after a close, so the check for an open stream keeps
    // a closed one from being told. The track itself stays live until close().
    if (opened) told?.onMode(null);
  },
  plugIn: () => void (isThere = true),
  isThere: () => isThere,
};

// The disk

/** One byte of a recording. */
const BYTE_MS = 10;

class PretendedRecorder extends EventTarget {
  static readonly isTypeSupported = () => true;
  state = 'inactive';
  readonly mimeType = 'audio/webm';
  /**
   * The moment up to which sound has been handed out, not the moment of the last piece.
   */
  #given = 0;
  #timer: ReturnType<typeof setInterval> | undefined;
  start(sliceMs: number): void {
    this.state = 'recording';
    this.#given = performance.now();
    this.#timer = setInterval(() => this.#give(), sliceMs);
  }
  stop(): void {
    if (this.state === 'inactive') return;
    this.state = 'inactive';
    clearInterval(this.#timer);
    // The last piece comes in a later task, when the state is already inactive, and before "stop",
    // so whoever waits for "stop" has all the data.
    setTimeout(() => {
      this.#give();
      this.dispatchEvent(new Event('stop'));
    });
  }
  requestData(): void {
    this.#give();
  }
  #give(): void {
    // After 1234 ms this gives 123 bytes and moves the mark by 1230 ms. The other 4 ms count
    // towards the next piece, so rounding doesn't add up over a long recording.
    const length = Math.floor((performance.now() - this.#given) / BYTE_MS);
    this.#given += length * BYTE_MS;
    const data = new Blob([new Uint8Array(length)], { type: this.mimeType });
    this.dispatchEvent(Object.assign(new Event('dataavailable'), { data }));
  }
}

export type DiskTrouble = 'none' | 'full' | 'says nothing' | 'writes too little';

export interface PretendedDisk {
  readonly behave: (trouble: DiskTrouble) => void;
  /** How much of a recording is on it, in milliseconds. */
  readonly lengthOf: (sessionId: string) => number;
}

export function keepRecordings({ answers }: RecordingHost): PretendedDisk {
  vi.stubGlobal('MediaRecorder', PretendedRecorder);
  let trouble: DiskTrouble = 'none';
  const files = new Map<string, number>();
  // Keeps lengths, not contents. With 300 bytes there, 50 bytes at offset 200 leave 300, and 150
  // bytes make it 350, so a piece may be sent twice. A piece that starts behind the end throws.
  const write = ({ sessionId, bytes, offset = 0 }: { sessionId: string; bytes: Uint8Array; offset?: number }) => {
    const before = files.get(sessionId) ?? 0;
    if (offset > before) throw new Error(`A hole in ${sessionId}, from ${before} to ${offset}`);
    // Of 100 bytes 50 are kept, and the answer tells the length really reached. A sender that goes
    // on from 100 regardless runs into the hole above.
    const length = trouble === 'writes too little' ? bytes.length >> 1 : bytes.length;
    files.set(sessionId, Math.max(before, offset + length));
    return { bytes: Math.max(before, offset + length) };
  };
  answers.set('streamLiveChunk', (chunk: Parameters<typeof write>[0]) => {
    // The promise stays open for good, so the sender's own time limit has to end the wait.
    if (trouble === 'says nothing') return new Promise(() => undefined);
    if (trouble === 'full') throw new Error('ENOSPC: no space left on device, write');
    return write(chunk);
  });
  answers.set('finalizeLiveStream', (sessionId: string) => ({ bytes: files.get(sessionId) ?? 0 }));
  // A full or silent disk doesn't stop these copies, but one that writes too little also halves
  // the live ones.
  answers.set('quitFlush.saveCopy', (copy: Parameters<typeof write>[0] & { readonly kind: string }) =>
    copy.kind === 'live' ? write(copy) : { bytes: copy.bytes.length },
  );
  answers.set('saveTranscriptRecovery', ({ text }: { readonly text: string }) => ({
    bytes: new TextEncoder().encode(text).length,
  }));
  return {
    behave: (next) => void (trouble = next),
    lengthOf: (sessionId) => (files.get(sessionId) ?? 0) * BYTE_MS,
  };
}
