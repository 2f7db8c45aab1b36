/**
 * Recordings of spoken numbers, of any length. "numbers.wav" holds one round of them: 16 s, 16 kHz, one channel, 16 bits. It was
 * made with `espeak-ng -v en -s 150 -a 150`, each word at the start of its second, and under it, from 0.2 to 0.7 s, its two tones
 * at a twentieth of full strength.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

export const RECORDING_RATE = 16_000;

export interface RecordedNumbers {
  readonly seconds: number;
  /** A pause in between, in which nobody speaks. */
  readonly silence?: { readonly at: number; readonly seconds: number };
  /** In which word it begins. */
  readonly first?: number;
}

let round: Int16Array | undefined;

export function numbersSamples({ seconds, silence, first = 0 }: RecordedNumbers): Int16Array {
  round ??= samplesOf(readFileSync(join(import.meta.dirname, 'numbers.wav')));
  const samples = new Int16Array(Math.round((seconds + (silence?.seconds ?? 0)) * RECORDING_RATE));
  for (let second = 0; second < seconds; second += 1) {
    const from = ((first + second) % 16) * RECORDING_RATE;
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

export function wavOf(channels: readonly Int16Array[], rate: number): Uint8Array<ArrayBuffer> {
  const length = channels[0]?.length ?? 0;
  const frame = channels.length * 2;
  const bytes = new Uint8Array(44 + length * frame);
  const view = new DataView(bytes.buffer);
  const write = (at: number, text: string) => bytes.set(new TextEncoder().encode(text), at);
  write(0, 'RIFF');
  view.setUint32(4, 36 + length * frame, true);
  write(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels.length, true);
  view.setUint32(24, rate, true);
  view.setUint32(28, rate * frame, true);
  view.setUint16(32, frame, true);
  view.setUint16(34, 16, true);
  write(36, 'data');
  view.setUint32(40, length * frame, true);
  const samples = new Int16Array(bytes.buffer, 44);
  for (const [channel, own] of channels.entries()) {
    for (let i = 0; i < length; i += 1) samples[i * channels.length + channel] = own[i] ?? 0;
  }
  return bytes;
}

function samplesOf(file: Buffer): Int16Array {
  const from = file.indexOf('data') + 8;
  return Int16Array.from({ length: (file.length - from) >> 1 }, (_, i) => file.readInt16LE(from + i * 2));
}
