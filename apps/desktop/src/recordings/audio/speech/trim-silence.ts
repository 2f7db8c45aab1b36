/**
 * Looks whether anybody speaks in a recording, and leaves out the long pauses. One without speech isn't worth sending; one that can't be
 * read or judged goes on as it is. Recordings of many minutes are read piece by piece, because an hour fills a gigabyte at once.
 */
import {
  type KeptSpeech,
  keptSpeechSeconds,
  levelDbOf,
  mergeSpeechRegions,
  peakWindowLevelDb,
  rmsLevelDb,
  speechRegions,
  sumOfSquares,
} from '@/domain/sound/speech-regions';
import { scanWebmClusters } from '@/domain/sound/webm-clusters';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { plainText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/recordings/translate';
import { encodeSpeechForUpload } from './encode-speech';
import { runSileroVad, VOICE_FRAME, VOICE_MODEL_RATE } from './voice-model';

export interface SilenceTrimOptions {
  /** Cut off the end, where somebody told the app to stop. */
  readonly trimTailMs?: number;
  /** Only finds out whether anybody speaks. */
  readonly checkOnly?: boolean;
}

export interface SilenceTrimResult {
  /** To be sent; null where nobody speaks. */
  readonly blob: Blob | null;
  readonly hadSpeech: boolean;
  /** False when the recording goes on as it was. */
  readonly applied: boolean;
  readonly originalSeconds: number;
  readonly keptSeconds: number;
  /** "sound" is loud enough, but no speech. */
  readonly verdict: 'speech' | 'sound' | 'silent' | 'decode_failed' | 'vad_failed';
  readonly levelDbfs: number | null;
  readonly reason?: string;
}

/** What is quieter at its loudest moment is no speech for us, whatever the model heard. */
const SILENCE_FLOOR_DB = -35;
const SOUND_VERDICT_FLOOR_DB = -35;
const UPLOAD_CEILING_BYTES = 20_000_000;
const VOICE_BYTES_PER_SECOND = 4_000;
const PIECEWISE_TRIM_MIN_BYTES = 16_000_000;

export async function trimSilence(recording: Blob, options: SilenceTrimOptions = {}): Promise<SilenceTrimResult> {
  const pieces = recording.size > PIECEWISE_TRIM_MIN_BYTES ? await cutWebm(recording) : null;
  try {
    if (pieces) return await trim(recording, pieces, options);
  } catch (failure) {
    // It may still be readable as a whole.
    if (!(failure instanceof UnreadableSoundError)) throw failure;
  }
  try {
    return await trim(recording, [recording], options);
  } catch (failure) {
    if (!(failure instanceof UnreadableSoundError)) throw failure;
    const { trimTailMs = 0, checkOnly } = options;
    if (trimTailMs > 0 && !checkOnly) throw stopCommandError('transcriptionNotice.stopCommandFailed', failure.cause);
    const reason = `decode failed: ${plainText(failure.cause)}`;
    return { ...untouched(recording, 0, null), verdict: 'decode_failed', reason };
  }
}

class UnreadableSoundError extends Error {}

type StopCommandKey = 'transcriptionNotice.stopCommandFailed' | 'transcriptionNotice.stopCommandTooLong';
const stopCommandError = (key: StopCommandKey, cause?: unknown) =>
  new PersonFacingError(translateNow(key), 'GENERIC', { cause });

function untouched(blob: Blob, originalSeconds: number, levelDbfs: number | null) {
  const kept = { originalSeconds, keptSeconds: originalSeconds };
  return { blob, hadSpeech: true, applied: false, verdict: 'speech', levelDbfs, ...kept } as const;
}

/** Cuts a recording into pieces that can each be read by themselves; null if it can't be cut. */
async function cutWebm(recording: Blob): Promise<readonly Blob[] | null> {
  const found = await scanWebmClusters(recording);
  if (!found) return null;
  const header = recording.slice(0, found.headerBytes);
  return found.ranges.map(({ from, to }) => new Blob([header, recording.slice(from, to)]));
}

async function trim(
  recording: Blob,
  pieces: readonly Blob[],
  { trimTailMs = 0, checkOnly = false }: SilenceTrimOptions,
): Promise<SilenceTrimResult> {
  const tail = Math.max(0, Math.round((trimTailMs * VOICE_MODEL_RATE) / 1000));
  const read = soundReader();
  const probabilities: number[] = [];
  let [decoded, analysed, squares, peakDb] = [0, 0, 0, -Infinity];
  /** What fills no frame yet, and what may belong to the tail. */
  let rest = new Float32Array();
  const seconds = () => decoded / VOICE_MODEL_RATE;
  const level = () => levelDbOf(squares, analysed);
  const regions = () => speechRegions(probabilities, {}, analysed / VOICE_MODEL_RATE);
  const checked = () => ({ ...untouched(recording, seconds(), level()), reason: 'check only' });

  for (const piece of pieces) {
    const own = await read(piece);
    decoded += own.length;
    const samples = rest.length > 0 ? joined(rest, own) : own;
    const length = Math.max(0, Math.floor((samples.length - tail) / VOICE_FRAME) * VOICE_FRAME);
    const part = samples.subarray(0, length);
    rest = samples.slice(length);
    try {
      for (const probability of await runSileroVad(part)) probabilities.push(probability);
    } catch (failure) {
      const isCut = tail > 0 && !checkOnly;
      if (isCut && pieces.length > 1) throw stopCommandError('transcriptionNotice.stopCommandFailed', failure);
      const blob = isCut ? (await encodeSpeechForUpload(() => [part])).blob : recording;
      const levelDbfs = pieces.length > 1 ? null : rmsLevelDb(part);
      return {
        ...untouched(blob, seconds(), levelDbfs),
        verdict: 'vad_failed',
        reason: `vad failed: ${plainText(failure)}`,
      };
    }
    analysed += part.length;
    squares += sumOfSquares(part);
    peakDb = Math.max(peakDb, peakWindowLevelDb(part));
    if (checkOnly && peakDb >= SILENCE_FLOOR_DB && regions().length > 0) return checked();
  }

  const speech = regions();
  const originalSeconds = seconds();
  const levelDbfs = level();
  if (speech.length === 0 || peakDb < SILENCE_FLOOR_DB) {
    const isSound = speech.length > 0 || levelDbfs >= SOUND_VERDICT_FLOOR_DB;
    const verdict = isSound ? 'sound' : 'silent';
    return { blob: null, hadSpeech: false, applied: true, keptSeconds: 0, verdict, originalSeconds, levelDbfs };
  }

  const kept = mergeSpeechRegions(speech);
  const keptSeconds = keptSpeechSeconds(kept);
  const goOn = (reason: string) => {
    if (tail > 0) throw stopCommandError('transcriptionNotice.stopCommandTooLong');
    return { ...untouched(recording, originalSeconds, levelDbfs), reason };
  };
  if (keptSeconds * VOICE_BYTES_PER_SECOND > UPLOAD_CEILING_BYTES) {
    return goOn(`${Math.round(keptSeconds)} s of voice do not fit a trimmed upload`);
  }
  const { blob, note } = await encodeSpeechForUpload(() => spokenSamples(pieces, read, kept));
  if (blob.size > UPLOAD_CEILING_BYTES) {
    return goOn(`trimmed ${blob.type} ${(blob.size / 1e6).toFixed(1)} MB over the upload ceiling`);
  }
  return {
    blob,
    hadSpeech: true,
    applied: true,
    originalSeconds,
    keptSeconds,
    verdict: 'speech',
    levelDbfs,
    ...(note && { reason: note }),
  };
}

/**
 * For the moment in which somebody begins to speak. Browsers run a program fast only once it has worked for a while: without this the
 * first take waits twice as long for its text.
 */
export function prewarmTrimming(): void {
  const trimSilentSeconds = async () => {
    const { blob } = await encodeSpeechForUpload(() => [new Float32Array(5 * VOICE_MODEL_RATE)]);
    await trimSilence(blob);
  };
  // Whoever needs it tries again, and tells.
  trimSilentSeconds().catch(() => undefined);
}

type ReadSound = (piece: Blob) => Promise<Float32Array<ArrayBuffer>>;

/** Reads the pieces once more, for nobody can hold an hour of samples. */
async function* spokenSamples(pieces: readonly Blob[], read: ReadSound, { keep, gapSeconds }: KeptSpeech) {
  const gap = new Float32Array(Math.round(gapSeconds * VOICE_MODEL_RATE));
  /** Of the first sample of the piece. */
  let at = 0;
  for (const piece of pieces) {
    const samples = await read(piece);
    for (const [index, { start, end }] of keep.entries()) {
      const from = Math.floor(start * VOICE_MODEL_RATE) - at;
      const to = Math.ceil(end * VOICE_MODEL_RATE) - at;
      if (to <= 0 || from >= samples.length) continue;
      if (index > 0 && from >= 0) yield gap;
      yield samples.subarray(Math.max(0, from), to);
    }
    at += samples.length;
  }
}

/**
 * Reads sound in one channel at the rate of the voice model. It remembers the last piece, which is often the only one.
 */
function soundReader(): ReadSound {
  let last: { readonly piece: Blob; readonly samples: Float32Array<ArrayBuffer> } | undefined;
  return async (piece) => {
    if (last?.piece === piece) return last.samples;
    last = undefined;
    try {
      const context = new OfflineAudioContext(1, 1, VOICE_MODEL_RATE);
      const samples = inOneChannel(await context.decodeAudioData(await piece.arrayBuffer()));
      last = { piece, samples };
      return samples;
    } catch (cause) {
      throw new UnreadableSoundError('This sound can’t be read', { cause });
    }
  };
}

function inOneChannel(sound: AudioBuffer): Float32Array<ArrayBuffer> {
  const mixed = sound.getChannelData(0);
  const count = sound.numberOfChannels;
  if (count === 1) return mixed;
  for (let channel = 1; channel < count; channel += 1) {
    for (const [at, sample] of sound.getChannelData(channel).entries()) mixed[at] = (mixed[at] ?? 0) + sample;
  }
  return mixed.map((sample) => sample / count);
}

function joined(first: Float32Array, second: Float32Array): Float32Array<ArrayBuffer> {
  const samples = new Float32Array(first.length + second.length);
  samples.set(first);
  samples.set(second, first.length);
  return samples;
}
