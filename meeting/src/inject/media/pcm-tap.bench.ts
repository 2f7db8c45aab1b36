/** One buffer of a tap; about eleven come every second, for each tap, on the thread that also draws the meeting. */
import { bench } from 'vitest';
import { pcmConverter } from './pcm-tap';

const convert = pcmConverter(44_100);
const buffer = Float32Array.from({ length: 4096 }, (_, at) => Math.sin(at / 10));

bench('convert a buffer of sound', () => {
  convert(buffer, buffer);
});
