/**
 * What the server has of a run's sound. Its stream outlives a broken line for a while, if it says so: the next line then carries only
 * what it lacks. Places are frames of the capture; the server counts from the beginning of its stream.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import { type AudioChunk, createKeptAudio, unbrokenFrom } from './kept-audio';
import { isNumber, LIVE_SAMPLE_RATE } from './live-protocol';

const FRAMES_PER_MS = LIVE_SAMPLE_RATE / 1000;
const KEPT_FRAMES = 90_000 * FRAMES_PER_MS;
const PRE_ROLL_FRAMES = 2000 * FRAMES_PER_MS;
const RESUMABLE_MS = 45_000;

export const msOf = (frames: number) => frames / FRAMES_PER_MS;

interface StreamBeginning {
  /** Where the server's stream goes on, by its own count; undefined for a new one. */
  readonly resumedAt: number | undefined;
  /** The frame that the server lacks first. */
  readonly wanted: number;
  /** The one with which it can begin. */
  readonly first: number;
  /** From there on. */
  readonly chunks: readonly AudioChunk[];
}

export type ServerStream = ReturnType<typeof createServerStream>;

export function createServerStream(capturedFrames: () => number) {
  const unsent = createKeptAudio();
  const unconfirmed = createKeptAudio();
  let isResumable = false;
  let lastSeq = 0;
  let startFrame = 0;
  let handoverFrame: number | undefined;
  let lostAt: number | undefined;
  let hasRefusedHole = false;

  const waitingFrom = () => capturedFrames() - unsent.frames();

  return {
    isResumable: () => isResumable,
    /** Of the server's messages. */
    lastSeq: () => lastSeq,
    /** Where the sound begins that waits for a line. */
    waitingFrom,

    /** Keeps sound for the next line. Gives how many older chunks were dropped. */
    keep(chunk: AudioChunk, isPaused: boolean): number {
      return unsent.add(chunk, isResumable && !isPaused ? KEPT_FRAMES : PRE_ROLL_FRAMES);
    },
    noteSent(chunk: AudioChunk): void {
      if (isResumable) unconfirmed.add(chunk, KEPT_FRAMES);
    },
    /** Whether a message is new: a stream that goes on repeats what may have been lost. */
    isNews({ seq }: UnknownRecord): boolean {
      if (!isNumber(seq)) return true;
      if (seq <= lastSeq) return false;
      lastSeq = seq;
      return true;
    },
    confirm({ received_samples: received }: UnknownRecord): void {
      if (isResumable && isNumber(received)) unconfirmed.forgetUntil(startFrame + received);
    },
    /** Notes from where another server goes on. */
    handOver({ received_samples: received }: UnknownRecord): void {
      if (isResumable && isNumber(received)) handoverFrame = startFrame + received;
    },
    noteLost(): void {
      if (isResumable) lostAt ??= Date.now();
    },
    /** Whether the server may still have the stream of the line that broke. */
    isKept: () => lostAt !== undefined && Date.now() - lostAt < RESUMABLE_MS,

    /**
     * Gives a server that is ready what it lacks. Undefined where its stream would get a hole: another line is tried first, and a server
     * that goes on with the old stream even then gets it with the hole.
     */
    begin(message: UnknownRecord): StreamBeginning | undefined {
      const received = message['received_samples'];
      const resumedAt = isResumable && message['stream_resumed'] === true && isNumber(received) ? received : undefined;
      const handover = isResumable ? handoverFrame : undefined;
      const wanted = resumedAt === undefined ? (handover ?? waitingFrom()) : startFrame + resumedAt;
      const chunks = unbrokenFrom([...unconfirmed.takeAll(), ...unsent.takeAll()], wanted);
      const first = chunks[0]?.frame ?? capturedFrames();
      handoverFrame = undefined;
      // A new stream keeps the times right.
      if (resumedAt !== undefined && first > wanted && !hasRefusedHole) {
        hasRefusedHole = true;
        for (const chunk of chunks) unsent.add(chunk, Infinity);
        return undefined;
      }
      hasRefusedHole = false;
      if (resumedAt === undefined) {
        lastSeq = 0;
        startFrame = first;
      } else {
        startFrame += Math.max(0, first - wanted);
      }
      lostAt = undefined;
      isResumable = message['resume'] === true;
      return { resumedAt, wanted, first, chunks };
    },
    forget(): void {
      unsent.takeAll();
      unconfirmed.takeAll();
    },
  };
}
