/**
 * Prepares a picture for the engine on this device: enlarged and in grey, and its main block as dark text on white. What
 * stands around the block stays, so that it is read as well.
 */
import { clamp } from '@/domain/numbers';
import { type GrayImage, histogramOf, ocrImageStats, toGrayLevels } from './gray-levels';
import { findOcrTextBlock } from './text-block';

/** About a page of text at 200 dots an inch. */
const MOST_PIXELS = 4_000_000;

/** Takes any format that the browser can show, and gives a PNG. */
export async function preprocessOcrImage(
  picture: Uint8Array<ArrayBuffer> | ArrayBuffer,
): Promise<Uint8Array<ArrayBuffer>> {
  const bitmap = await createImageBitmap(new Blob([picture]));
  // Small letters are read far better at twice their size.
  const scale = Math.min(2, Math.sqrt(MOST_PIXELS / (bitmap.width * bitmap.height)));
  const width = Math.ceil(bitmap.width * scale);
  const height = Math.ceil(bitmap.height * scale);
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw cannotEncode();
  // What is transparent counts as paper.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();

  const pixels = context.getImageData(0, 0, width, height);
  const levels = toGrayLevels(pixels.data);
  printMainBlock({ width, height, levels });
  // Each pixel is one number here: the level three times, and full opacity.
  new Uint32Array(pixels.data.buffer).set(Uint32Array.from(levels, (level) => 0xff000000 + level * 0x010101));
  context.putImageData(pixels, 0, 0);
  return canvasToPngBytes(canvas);
}

/** Writes the main block anew, as if it were printed: full contrast, dark ink, clean paper. */
function printMainBlock(image: GrayImage): void {
  const block = findOcrTextBlock(image);
  if (!block) return;
  const rows = Array.from({ length: block.height }, (_, row) => {
    const start = (block.top + row) * image.width + block.left;
    return image.levels.subarray(start, start + block.width);
  });
  const { low, high, threshold, lightInk } = ocrImageStats(histogramOf(rows));
  const print = (level: number) => {
    const stretched = clamp(((level - low) / (high - low)) * 255, 0, 255);
    const printed = lightInk ? 255 - stretched : stretched;
    return printed > threshold ? 255 : printed;
  };
  for (const row of rows) row.set(row.map(print));
}

async function canvasToPngBytes(canvas: HTMLCanvasElement): Promise<Uint8Array<ArrayBuffer>> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!blob) throw cannotEncode();
  return new Uint8Array(await blob.arrayBuffer());
}

function cannotEncode(): Error {
  return new Error('Unable to encode OCR image');
}
