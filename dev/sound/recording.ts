/**
 * Recordings of spoken numbers, of any length. "numbers.wav" holds one round of them: 16 s, 16 kHz, one channel, 16 bits. It was
 * made with `espeak-ng -v en -s 150 -a 150`, each word at the start of its second, and under it, from 0.2 to 0.7 s, its two tones
 * at a twentieth of full strength.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { NUMBER_WORDS } from './numbers';
import { wavOf } from './wav';

export { wavOf };

export const RECORDING_RATE = 16_000;

export interface RecordedNumbers {
  readonly seconds: number;
  /** A pause in between, in which nobody speaks. */
  readonly silence?: { readonly at: number; readonly seconds: number };
  /** In which word it begins. */
  readonly first?: number;
  /** So many words are said over and over: all sixteen, or the first of them. */
  readonly words?: number;
}

let round: Int16Array | undefined;

export function numbersSamples({
  seconds,
  silence,
  first = 0,
  words = NUMBER_WORDS.length,
}: RecordedNumbers): Int16Array {
  round ??= samplesOf(readFileSync(join(import.meta.dirname, 'numbers.wav')));
  const samples = new Int16Array(Math.round((seconds + (silence?.seconds ?? 0)) * RECORDING_RATE));
  for (let second = 0; second < seconds; second += 1) {
    const from = ((first + second) % words) * RECORDING_RATE;
    const at = second + (silence && second >= silence.at ? silence.seconds : 0);
    const spoken = round.subarray(from, from + RECORDING_RATE);
    samples.set(spoken.subarray(0, samples.length - at * RECORDING_RATE), at * RECORDING_RATE);
  }
  return samples;
}

/** A WAV file of them. */
export function numbersRecording(numbers: RecordedNumbers): Uint8Array<ArrayBuffer> {
  return wavOf([numbersSamples(numbers)], RECORDING_RATE);
}

function samplesOf(file: Buffer): Int16Array {
  const from = file.indexOf('data') + 8;
  return Int16Array.from({ length: (file.length - from) >> 1 }, (_, i) => file.readInt16LE(from + i * 2));
}
