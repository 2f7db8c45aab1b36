/**
 * A language that a test can hear: a number word is spoken each second, with a quiet pair of tones under it that names it.
 * Recordings hold them in order, "zero" to "fifteen" over and over, so sound that was lost, doubled or swapped shows in the text.
 * The tones come through noise suppression, Opus and cut silences.
 */
export const NUMBER_WORDS =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen'.split(' ');

export interface HeardNumber {
  readonly word: string;
  /** In seconds from the start. */
  readonly start: number;
}

/** Each word is named by a row and a column, as a telephone's key is. */
const ROWS = [697, 770, 852, 941];
const COLUMNS = [1209, 1336, 1477, 1633];

const WINDOW_SECONDS = 0.2;
const STEP_SECONDS = 0.05;
/** Fewer could be a slip between two words. */
const WINDOWS_OF_A_WORD = 3;
/** The tones of one word may break off for so long. */
const GAP_SECONDS = 0.3;

/** Hears one channel piece by piece, and gives each word as soon as it is sure of it. */
export function createEar(rate: number): (samples: Float32Array) => HeardNumber[] {
  const length = Math.floor(WINDOW_SECONDS * rate);
  const step = Math.floor(STEP_SECONDS * rate);
  const hann = Float32Array.from({ length }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / length));
  const loudestOf = (frequencies: readonly number[], samples: Float32Array) =>
    clearest(frequencies.map((frequency) => power(samples, hann, (2 * Math.PI * frequency) / rate)));

  let rest = new Float32Array();
  /** Of the first sample in `rest`. */
  let at = 0;
  let last = { word: '', start: 0, end: -Infinity, windows: 0 };

  return (samples) => {
    const all = new Float32Array(rest.length + samples.length);
    all.set(rest);
    all.set(samples, rest.length);
    const heard: HeardNumber[] = [];
    let from = 0;
    for (; from + length <= all.length; from += step) {
      const window = all.subarray(from, from + length);
      const row = loudestOf(ROWS, window);
      const column = row < 0 ? -1 : loudestOf(COLUMNS, window);
      const word = column < 0 ? undefined : NUMBER_WORDS[row * 4 + column];
      if (word === undefined) continue;
      const now = (at + from) / rate;
      const goesOn = last.word === word && now - last.end < GAP_SECONDS;
      last = goesOn ? { ...last, end: now, windows: last.windows + 1 } : { word, start: now, end: now, windows: 1 };
      if (last.windows === WINDOWS_OF_A_WORD) heard.push({ word, start: last.start });
    }
    rest = all.slice(from);
    at += from;
    return heard;
  };
}

/** How much of one frequency a window holds, by Goertzel's algorithm. `angle` is its share of a sample. */
function power(samples: Float32Array, window: Float32Array, angle: number): number {
  const k = 2 * Math.cos(angle);
  let a = 0;
  let b = 0;
  for (let i = 0; i < samples.length; i += 1) {
    const next = (samples[i] ?? 0) * (window[i] ?? 0) + k * a - b;
    b = a;
    a = next;
  }
  return (a * a + b * b - k * a * b) / samples.length;
}

/** The loudest of four, unless another one is nearly as loud. */
function clearest(powers: readonly number[]): number {
  const [first = 0, second = 0] = powers.toSorted((x, y) => y - x);
  return first > 1e-4 && first > 8 * second ? powers.indexOf(first) : -1;
}
