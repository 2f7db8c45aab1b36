import { expect, test } from 'vitest';
import { pcmConverter } from './pcm-tap';

const FRAMES = 4096;

/** Runs a sound through a converter, in the buffers of a tap. */
function convert(rate: number, buffers: number, left: (at: number) => number, right = left) {
  const next = pcmConverter(rate);
  const answers = Array.from({ length: buffers }, (_, buffer) => {
    const channel = (sample: (at: number) => number) =>
      Float32Array.from({ length: FRAMES }, (_frame, at) => sample(buffer * FRAMES + at));
    return next(channel(left), channel(right));
  });
  const samples = answers.flatMap(({ b }) => {
    const bytes = Buffer.from(b, 'base64');
    return Array.from({ length: bytes.length / 2 }, (_, at) => bytes.readInt16LE(at * 2));
  });
  return { answers, samples };
}

test('every source rate gives 16,000 samples a second, across the edges of the buffers', () => {
  for (const rate of [16_000, 44_100, 48_000, 96_000]) {
    const { samples } = convert(rate, 50, () => 0.5);
    expect(Math.abs(samples.length - (50 * FRAMES * 16_000) / rate), `${rate} Hz`).toBeLessThan(1);
    expect(new Set(samples), `${rate} Hz`).toEqual(new Set([16_383]));
  }
  const ramp = convert(16_000, 2, (at) => at / 16_384).samples;
  expect(ramp).toEqual(ramp.map((_, at) => Math.trunc((at / 16_384) * 32_767)));
});

test('the two sides are mixed, and what is too loud is cut off', () => {
  expect(
    new Set(
      convert(
        48_000,
        1,
        () => 0.8,
        () => -0.8,
      ).samples,
    ),
  ).toEqual(new Set([0]));
  expect(new Set(convert(48_000, 1, () => 3).samples)).toEqual(new Set([32_767]));
  expect(new Set(convert(48_000, 1, () => -3).samples)).toEqual(new Set([-32_767]));
});

test('the level comes once a second, and silence is -120 dB', () => {
  const silence = convert(48_000, 24, () => 0).answers;
  expect(silence.flatMap(({ db }) => db ?? [])).toEqual([-120, -120]);
  expect(silence.some(({ loud }) => loud)).toBe(false);
  const tone = convert(48_000, 12, (at) => Math.sin(at / 10)).answers;
  expect(tone.at(-1)).toMatchObject({ db: -3, loud: true });
});
