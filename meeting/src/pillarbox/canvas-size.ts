/**
 * How large the wide picture is, and where the camera's frame stands in it. All sizes are multiples of 64, the
 * alignment of the engine's encoder, and at least as wide as 16:9: what a landscape tile cuts away is band, not person.
 */
interface Size {
  readonly width: number;
  readonly height: number;
}

export const SIZES: readonly [Size, ...Size[]] = [
  { width: 1024, height: 576 },
  { width: 768, height: 384 },
  { width: 512, height: 256 },
  { width: 384, height: 192 },
  { width: 256, height: 128 },
];

/** The size chosen, and for how many looks in a row the encoders have asked for less or used it to the full. */
export interface Sizing {
  readonly index: number;
  readonly low: number;
  readonly full: number;
}

const LOW_LOOKS = 3;
const GROW_LOOKS = 6;

/** The sizing after a look in which the encoders needed `width` pixels; 0 for a look that says nothing. */
export function judge({ index, low, full }: Sizing, width: number, cap: Size): Sizing {
  const top = topIndex(cap);
  const inForce = Math.max(index, top);
  const target = Math.max(
    0,
    SIZES.findLastIndex((size) => size.width >= width),
  );
  if (width > 0 && target > inForce) {
    return low + 1 < LOW_LOOKS ? { index, low: low + 1, full: 0 } : { index: target, low: 0, full: 0 };
  }
  if (width >= sizeAt(inForce).width && index > top) {
    return full + 1 < GROW_LOOKS ? { index, low: 0, full: full + 1 } : { index: index - 1, low: 0, full: 0 };
  }
  return { index, low: 0, full: 0 };
}

export const sizeInForce = (index: number, cap: Size): Size => sizeAt(Math.max(index, topIndex(cap)));

/** The whole frame, as large as it fits, in the middle of the canvas. */
export function placeFrame(frame: Size, canvas: Size): Size & { readonly x: number; readonly y: number } {
  const scale = Math.min(canvas.width / frame.width, canvas.height / frame.height);
  const width = Math.round(frame.width * scale);
  const height = Math.round(frame.height * scale);
  return {
    width,
    height,
    x: Math.floor((canvas.width - width) / 2),
    y: Math.floor((canvas.height - height) / 2),
  };
}

/** The largest size that the heat allows. */
function topIndex(cap: Size): number {
  const index = SIZES.findIndex(({ width, height }) => width <= cap.width && height <= cap.height);
  return index === -1 ? SIZES.length - 1 : index;
}

const sizeAt = (index: number): Size => SIZES[index] ?? SIZES[0];
