/** Where somebody speaks in a sound, by how likely each of its frames holds speech, and how loud it is. Times are in seconds. */

/** Of the voice model: 512 samples at 16 kHz. */
const FRAMES_PER_SECOND = 31.25;

export interface SpeechRegion {
  readonly start: number;
  readonly end: number;
}

export const SPEECH_REGION_DEFAULTS = {
  /** From here on a frame is speech. */
  threshold: 0.5,
  /** Only a frame below it ends a region, so that a voice may fade. */
  exitThreshold: 0.35,
  minSpeechSeconds: 0.25,
  minSilenceSeconds: 0.1,
  /** Around each region, for the ends of words are quiet. */
  padSeconds: 0.2,
};

export const SPEECH_GAP_DEFAULTS = {
  /** Shorter pauses are left as they are. */
  keepGapSeconds: 1.5,
  /** What is left of the others. */
  squeezeGapSeconds: 0.4,
};

export function speechRegions(
  probabilities: readonly number[],
  rules: Partial<typeof SPEECH_REGION_DEFAULTS> = {},
  totalSeconds = probabilities.length / FRAMES_PER_SECOND,
): SpeechRegion[] {
  const { threshold, exitThreshold, minSpeechSeconds, minSilenceSeconds, padSeconds } = {
    ...SPEECH_REGION_DEFAULTS,
    ...rules,
  };
  const regions: SpeechRegion[] = [];
  let first: number | undefined;
  let last = 0;
  const close = () => {
    if (first === undefined) return;
    const [start, end] = [first / FRAMES_PER_SECOND, (last + 1) / FRAMES_PER_SECOND];
    if (end - start >= minSpeechSeconds) {
      regions.push({ start: Math.max(0, start - padSeconds), end: Math.min(totalSeconds, end + padSeconds) });
    }
    first = undefined;
  };
  for (const [frame, probability] of probabilities.entries()) {
    if (probability >= threshold) {
      first ??= frame;
      last = frame;
    } else if (probability < exitThreshold && (frame - last) / FRAMES_PER_SECOND >= minSilenceSeconds) {
      close();
    }
  }
  close();
  return regions;
}

export interface KeptSpeech {
  readonly keep: readonly SpeechRegion[];
  /** The silence between two of them. */
  readonly gapSeconds: number;
}

/** Joins regions between which there is only a short pause. */
export function mergeSpeechRegions(
  regions: readonly SpeechRegion[],
  rules: Partial<typeof SPEECH_GAP_DEFAULTS> = {},
): KeptSpeech {
  const { keepGapSeconds, squeezeGapSeconds } = { ...SPEECH_GAP_DEFAULTS, ...rules };
  const keep: SpeechRegion[] = [];
  for (const region of regions) {
    const before = keep.at(-1);
    if (before && region.start - before.end <= keepGapSeconds) keep.splice(-1, 1, { ...before, end: region.end });
    else keep.push({ ...region });
  }
  return { keep, gapSeconds: squeezeGapSeconds };
}

export function keptSpeechSeconds({ keep, gapSeconds }: KeptSpeech): number {
  const spoken = keep.reduce((sum, { start, end }) => sum + end - start, 0);
  return spoken + gapSeconds * Math.max(0, keep.length - 1);
}

// Loudness, against full strength

/** Of digital silence. */
const SILENCE_DB = -99;

export function sumOfSquares(samples: Float32Array): number {
  let sum = 0;
  for (const sample of samples) sum += sample * sample;
  return sum;
}

export function levelDbOf(squares: number, count: number): number {
  const level = count > 0 ? Math.sqrt(squares / count) : 0;
  return level > 1e-9 ? 20 * Math.log10(level) : SILENCE_DB;
}

export function rmsLevelDb(samples: Float32Array): number {
  return levelDbOf(sumOfSquares(samples), samples.length);
}

/** 43 ms at 16 kHz. */
export const PEAK_WINDOW_SAMPLES = 688;

/** The level of the loudest moment, in decibels. */
export function peakWindowLevelDb(samples: Float32Array, window = PEAK_WINDOW_SAMPLES): number {
  let peak = SILENCE_DB;
  for (let at = 0; at < samples.length; at += window) {
    peak = Math.max(peak, rmsLevelDb(samples.subarray(at, at + window)));
  }
  return peak;
}
