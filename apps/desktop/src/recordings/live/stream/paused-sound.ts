/**
 * Listens while nothing is sent because nobody spoke: a voice brings the stream back at once, other sound after a few seconds. Sound
 * that brings no text, such as music, may do so only every three minutes.
 */
import { rmsOf } from '@/recordings/audio/mic-level';
import { levelOf } from '@/recordings/inputs/loudness';

const LOUD = levelOf(-45);
const SOUND_MS = 3000;
const QUIET_MS = 5000;
const RESUME_PAUSE_MS = 180_000;

/** Places are in milliseconds of captured sound. */
export type PausedSoundChange =
  /** Nothing has been heard since then. */
  { readonly kind: 'quiet'; readonly since: number } | { readonly kind: 'sound'; readonly since: number };

export interface PausedSound {
  /** For each pause. */
  readonly restart: () => void;
  /** Somebody spoke, or a text came. */
  readonly allowResume: () => void;
  readonly hear: (samples: Float32Array, blockMs: number, capturedMs: number) => PausedSoundChange | undefined;
  /** Whether sound may bring the stream back now. */
  readonly takeResume: (capturedMs: number) => boolean;
}

export function createPausedSound(): PausedSound {
  let soundMs = 0;
  /** Speech has pauses, so it lasts longer than its sound. */
  let soundSince = 0;
  let quietMs = 0;
  let resumedAt: number | undefined;
  return {
    restart() {
      soundMs = 0;
      quietMs = 0;
    },
    allowResume() {
      resumedAt = undefined;
    },
    hear(samples, blockMs, capturedMs) {
      if (rmsOf(samples) < LOUD) {
        quietMs += blockMs;
        if (quietMs < QUIET_MS) return undefined;
        soundMs = 0;
        return { kind: 'quiet', since: capturedMs - quietMs };
      }
      quietMs = 0;
      if (soundMs === 0) soundSince = capturedMs - blockMs;
      soundMs += blockMs;
      return soundMs < SOUND_MS ? undefined : { kind: 'sound', since: soundSince };
    },
    takeResume(capturedMs) {
      if (resumedAt !== undefined && capturedMs - resumedAt < RESUME_PAUSE_MS) return false;
      resumedAt = capturedMs;
      return true;
    },
  };
}
