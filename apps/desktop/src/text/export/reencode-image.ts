/** Makes pictures fit for a file: those that other programs don't show, and those that are too large. */
import { openingTagsOf } from '../note-text/html-tags';
import { type InlineImage, MAX_EMBEDDED_BYTES } from './inline-image';

export interface ReencodedImage extends InlineImage {
  /** Of an SVG, whose pixels are more than it takes on the page. */
  readonly displayWidth?: number;
}

const LONGEST_SIDE = 4096;
/** An SVG stays sharp on paper. */
const SHORTEST_SVG_SIDE = 2048;
const WIDTH_WITHOUT_SIZE = 1200;
const MOST_ROUNDS = 6;
const SHRINK = 0.75;
const JPEG_QUALITY = 0.85;

let last: Promise<unknown> = Promise.resolve();

/** Null when the picture can't be shown, or stays too large. One at a time, because each takes much memory. */
export function reencodeImage(image: InlineImage): Promise<ReencodedImage | null> {
  const run = last.then(() => reencode(image).catch(() => null));
  last = run;
  return run;
}

async function reencode(image: InlineImage): Promise<ReencodedImage | null> {
  const url = URL.createObjectURL(new Blob([image.bytes], { type: image.type }));
  const canvas = document.createElement('canvas');
  try {
    const source = new Image();
    source.src = url;
    await source.decode();
    const { width, height } = sizeOf(source, image);
    const longest = Math.max(width, height);
    const isSvg = image.type === 'image/svg+xml';
    const side = isSvg ? Math.min(LONGEST_SIDE, Math.max(longest, SHORTEST_SVG_SIDE)) : Math.min(longest, LONGEST_SIDE);
    let scale = side / longest;
    for (let round = 0; round < MOST_ROUNDS; round += 1, scale *= SHRINK) {
      canvas.width = Math.max(1, Math.round(width * scale));
      canvas.height = Math.max(1, Math.round(height * scale));
      for (const type of image.type === 'image/jpeg' ? ['image/jpeg'] : ['image/png', 'image/jpeg']) {
        const bytes = await drawn(canvas, source, type);
        if (bytes.length === 0 || bytes.length > MAX_EMBEDDED_BYTES) continue;
        return { type, bytes, ...(isSvg && { displayWidth: Math.round(width) }) };
      }
    }
    return null;
  } finally {
    URL.revokeObjectURL(url);
    canvas.width = 0;
    canvas.height = 0;
  }
}

/** Chromium gives an SVG that has no size one of its own, without regard to its shape. */
function sizeOf({ naturalWidth: width, naturalHeight: height }: HTMLImageElement, { type, bytes }: InlineImage) {
  const start = type === 'image/svg+xml' ? new TextDecoder().decode(bytes.subarray(0, 4096)) : '';
  const attributes = openingTagsOf(start).find(({ name }) => name === 'svg')?.attributes ?? [];
  const valueOf = (name: string) => attributes.find((attribute) => attribute.name === name)?.value ?? '';
  const hasSize = start === '' || ['width', 'height'].every((name) => /^\s*[\d.]+(?!.*%)/.test(valueOf(name)));
  if (hasSize && width > 0 && height > 0) return { width, height };
  const [, , boxWidth = 0, boxHeight = 0] = valueOf('viewbox')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const aspect = boxWidth > 0 && boxHeight > 0 ? boxWidth / boxHeight : 4 / 3;
  return { width: WIDTH_WITHOUT_SIZE, height: WIDTH_WITHOUT_SIZE / aspect };
}

async function drawn(
  canvas: HTMLCanvasElement,
  source: HTMLImageElement,
  type: string,
): Promise<Uint8Array<ArrayBuffer>> {
  const context = canvas.getContext('2d');
  const { width, height } = canvas;
  context?.clearRect(0, 0, width, height);
  if (type === 'image/jpeg' && context) {
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
  }
  context?.drawImage(source, 0, 0, width, height);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, JPEG_QUALITY));
  return blob?.type === type ? new Uint8Array(await blob.arrayBuffer()) : new Uint8Array();
}
