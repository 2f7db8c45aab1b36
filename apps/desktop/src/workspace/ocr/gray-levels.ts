/** Pictures as one grey level for each pixel, from 0 for black to 255 for white, and what the levels say of a text. */

export interface GrayImage {
  readonly width: number;
  readonly height: number;
  /** Row by row. */
  readonly levels: Uint8Array;
}

interface OcrImageStats {
  /** The level of the darkest and of the lightest parts, without the few pixels beyond them. */
  readonly low: number;
  readonly high: number;
  /** What is lighter is paper, once the levels reach from black to white. */
  readonly threshold: number;
  /** The text is lighter than what it stands on. */
  readonly lightInk: boolean;
}

/** `rgba` is a canvas's pixels; how opaque they are doesn't count. */
export function toGrayLevels(rgba: Uint8ClampedArray): Uint8Array {
  const levels = new Uint8Array(rgba.length / 4);
  const part = (index: number, share: number) => (rgba[index] ?? 0) * share;
  for (let pixel = 0, at = 0; pixel < levels.length; pixel++, at += 4) {
    levels[pixel] = Math.round(part(at, 0.299) + part(at + 1, 0.587) + part(at + 2, 0.114));
  }
  return levels;
}

/** How many pixels have each level, in all parts together. */
export function histogramOf(parts: readonly Uint8Array[]): Uint32Array {
  const histogram = new Uint32Array(256);
  for (const levels of parts) {
    for (const level of levels) histogram[level] = (histogram[level] ?? 0) + 1;
  }
  return histogram;
}

/** The level that this fraction of the pixels doesn't exceed. */
export function ocrGrayLevelAt(histogram: Uint32Array, pixelCount: number, fraction: number): number {
  const wanted = Math.max(1, Math.floor(pixelCount * fraction));
  let count = 0;
  const level = histogram.findIndex((pixels) => (count += pixels) >= wanted);
  return level < 0 ? 255 : level;
}

export function ocrImageStats(histogram: Uint32Array): OcrImageStats {
  const pixelCount = histogram.reduce((sum, pixels) => sum + pixels, 0);
  const total = histogram.reduce((sum, pixels, level) => sum + pixels * level, 0);
  const low = ocrGrayLevelAt(histogram, pixelCount, 0.04);
  return {
    low,
    high: Math.max(low + 10, ocrGrayLevelAt(histogram, pixelCount, 0.96)),
    threshold: Math.round(255 * 0.58),
    lightInk: total / pixelCount < 145,
  };
}
