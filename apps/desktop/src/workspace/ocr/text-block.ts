/**
 * Finds the dark panel or the dense band that most likely holds a picture's main text: a subtitle's box, a dialog, a
 * caption. A page with dark text on white has none.
 */
import { type GrayImage, histogramOf, ocrGrayLevelAt } from './gray-levels';

interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** `levels` is 1 for each dark pixel and 0 for the others. */
type DarkMask = GrayImage;

/** Dark pixels that hang together, by the box around them. */
interface DarkRegion extends Box {
  readonly pixels: number;
  readonly touchesBorder: boolean;
}

export function findOcrTextBlock({ width, height, levels }: GrayImage): Box | undefined {
  if (width < 80 || height < 40 || levels.length < width * height) return undefined;
  const darkest = ocrGrayLevelAt(histogramOf([levels]), levels.length, 0.2);
  const limit = Math.min(92, Math.max(46, darkest + 14));
  const mask = { width, height, levels: levels.map((level) => (level <= limit ? 1 : 0)) };
  const found = findDarkPanel(mask) ?? findDenseBand(mask);
  return found && padded(found, width, height);
}

function findDarkPanel(mask: DarkMask): Box | undefined {
  let best: DarkRegion | undefined;
  let bestScore = 0;
  for (const region of darkRegions(mask)) {
    const score = scoreDarkPanel(region, mask);
    if (score > bestScore) [best, bestScore] = [region, score];
  }
  return best;
}

/** Favours large, evenly dark panels near the middle; 0 for what is no panel. */
function scoreDarkPanel(region: DarkRegion, image: Pick<GrayImage, 'width' | 'height'>): number {
  const { left, top, width, height } = region;
  const area = width * height;
  const fill = region.pixels / area;
  const isPanel =
    !region.touchesBorder &&
    isWithin(width / image.width, 0.18, 0.88) &&
    isWithin(height / image.height, 0.045, 0.55) &&
    isWithin(width / height, 1.4, 10) &&
    fill >= 0.42;
  if (!isPanel) return 0;

  const across = offCentre(left + width / 2, image.width);
  const down = offCentre(top + height / 2, image.height);
  const centrality = Math.max(0.18, 1 - (0.8 * across + 0.55 * down));
  return area * fill * centrality * (top + height > 0.82 * image.height ? 0.35 : 1);
}

/** 0 in the middle of a side, 1 at its ends. */
function offCentre(place: number, side: number): number {
  return Math.abs(place - side / 2) / (side / 2);
}

function isWithin(value: number, least: number, most: number): boolean {
  return value >= least && value <= most;
}

/** Pixels hang together across their sides, not their corners. */
function* darkRegions({ width, height, levels }: DarkMask): Generator<DarkRegion> {
  const left = levels.slice();
  const waiting = new Int32Array(levels.length);
  for (let start = left.indexOf(1); start >= 0; start = left.indexOf(1, start + 1)) {
    let count = 0;
    const visit = (pixel: number) => {
      if (left[pixel] !== 1) return;
      left[pixel] = 0;
      waiting[count++] = pixel;
    };
    let [minX, maxX, minY, maxY] = [width, -1, height, -1];
    visit(start);
    // Those already looked at stay in the list, so in the end it holds the whole region.
    for (let next = 0; next < count; next++) {
      const pixel = waiting[next] ?? 0;
      const x = pixel % width;
      const y = (pixel - x) / width;
      minX = Math.min(minX, x);
      maxX = Math.max(maxX, x);
      minY = Math.min(minY, y);
      maxY = Math.max(maxY, y);
      if (x > 0) visit(pixel - 1);
      if (x < width - 1) visit(pixel + 1);
      visit(pixel - width);
      visit(pixel + width);
    }
    yield {
      left: minX,
      top: minY,
      width: maxX - minX + 1,
      height: maxY - minY + 1,
      pixels: count,
      touchesBorder: minX <= 1 || minY <= 1 || maxX >= width - 2 || maxY >= height - 2,
    };
  }
}

function findDenseBand({ width, height, levels }: DarkMask): Box | undefined {
  const darkInRow = Array.from({ length: height }, (_, y) => sum(levels.subarray(y * width, (y + 1) * width)));
  const rows = heaviestRun(darkInRow, Math.floor(0.18 * width), (run) => run.length * sum(run));
  if (!rows || rows.length < Math.max(12, Math.floor(0.06 * height))) return undefined;

  const band = levels.subarray(rows.start * width, (rows.start + rows.length) * width);
  const darkInColumn = Array.from({ length: width }, () => 0);
  band.forEach((dark, pixel) => (darkInColumn[pixel % width] = (darkInColumn[pixel % width] ?? 0) + dark));
  const columns = heaviestRun(darkInColumn, Math.floor(0.25 * rows.length), (run) => run.length);
  if (!columns || columns.length < Math.floor(0.22 * width)) return undefined;

  const isWholePicture = columns.length > 0.92 * width && rows.length > 0.92 * height;
  if (isWholePicture) return undefined;
  return { left: columns.start, top: rows.start, width: columns.length, height: rows.length };
}

interface Run {
  readonly start: number;
  readonly length: number;
}

/** The heaviest run of neighbours that all reach `least`. */
function heaviestRun(
  counts: readonly number[],
  least: number,
  weigh: (run: readonly number[]) => number,
): Run | undefined {
  let heaviest: Run | undefined;
  let most = 0;
  let start = 0;
  for (let end = 0; end <= counts.length; end++) {
    if ((counts[end] ?? -1) >= least) continue;
    const weight = weigh(counts.slice(start, end));
    if (weight > most) [heaviest, most] = [{ start, length: end - start }, weight];
    start = end + 1;
  }
  return heaviest;
}

function padded({ left, top, width, height }: Box, imageWidth: number, imageHeight: number): Box {
  const padding = Math.max(4, Math.floor(Math.min(imageWidth, imageHeight) * 0.025));
  const start = { left: Math.max(0, left - padding), top: Math.max(0, top - padding) };
  return {
    ...start,
    width: Math.min(imageWidth, left + width + padding) - start.left,
    height: Math.min(imageHeight, top + height + padding) - start.top,
  };
}

function sum(numbers: Iterable<number>): number {
  let total = 0;
  for (const number of numbers) total += number;
  return total;
}
