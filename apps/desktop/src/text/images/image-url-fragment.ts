/**
 * The size and the crop of a note's image stand at the very end of its address: `a.png#w=300&h=200&c=1000,0,1000,0`. An
 * older form names a zoom and a focal point instead. Markdown may have escaped each "&" in it.
 */
import { clamp } from '@/domain/numbers';
import { numberFrom } from '@/domain/unknown-value';
import {
  clampImageSide,
  formatImageCrop,
  hasImageCrop,
  type ImageCrop,
  MAX_CROP_ZOOM,
  NO_IMAGE_CROP,
  parseImageCrop,
} from './image-crop';

export interface SizedImage {
  /** The address without its fragment. */
  readonly src: string;
  readonly width: number | null;
  /** Of the full image, and only known where it is cropped. */
  readonly height: number | null;
  readonly crop: ImageCrop;
  readonly framing?: ImageFraming;
}

/** It is in force when both the zoom and the aspect are set. */
export interface ImageFraming {
  readonly src: string;
  readonly width: number | null;
  /** From 1 to 4. */
  readonly cropZoom: number | null;
  /** The focal point, in fractions of the image. */
  readonly cropX: number | null;
  readonly cropY: number | null;
  /** The width on the screen divided by the height. */
  readonly cropAspect: number | null;
}

const PIXEL_FRAGMENT = /#w=(\d+)(?:\\?&h=(\d+))?(?:\\?&c=(\d+(?:,\d+){3}))?$/;
const FRAMING_FRAGMENT = /#((?:w=\d+|qv=1)\\?&[^#]*)$/;

export function parseImageUrlFragment(src: string): SizedImage {
  const pixels = PIXEL_FRAGMENT.exec(src);
  if (!pixels) {
    const framing = parseImageFraming(src);
    if (!isInForce(framing)) return { src, width: null, height: null, crop: NO_IMAGE_CROP };
    return { src: framing.src, width: framing.width, height: null, crop: NO_IMAGE_CROP, framing };
  }
  const [, width = '', height = '', crop = ''] = pixels;
  const fullHeight = sideOf(Number(height));
  const given = fullHeight === null ? NO_IMAGE_CROP : parseImageCrop(crop);
  return {
    src: src.slice(0, pixels.index),
    width: sideOf(Number(width)),
    height: hasImageCrop(given) ? fullHeight : null,
    crop: given,
  };
}

export function parseImageFraming(src: string): ImageFraming {
  const found = FRAMING_FRAGMENT.exec(src);
  const fields = new URLSearchParams(found?.[1]?.replaceAll('\\&', '&'));
  const read = (name: string, fits: (value: number) => number | null): number | null => {
    const value = numberFrom(fields.get(name));
    return value === undefined ? null : fits(value);
  };
  const fraction = (value: number) => clamp(value, 0, 1);
  return {
    src: found ? src.slice(0, found.index) : src,
    width: read('w', (value) => (value > 0 ? Math.round(value) : null)),
    cropZoom: read('cz', (value) => (value >= 1 ? Math.min(value, MAX_CROP_ZOOM) : null)),
    cropX: read('cx', fraction),
    cropY: read('cy', fraction),
    cropAspect: read('ca', (value) => (value > 0 ? value : null)),
  };
}

/** Replaces whatever fragment the address has. */
export function formatImageFraming({ src, width, cropZoom, cropX, cropY, cropAspect }: ImageFraming): string {
  const parts = width && Number.isFinite(width) ? [`w=${Math.round(width)}`] : [];
  if (cropZoom !== null && cropAspect !== null) {
    if (parts.length === 0) parts.push('qv=1');
    const focal = [cropX, cropY].map((value) => decimals(value ?? 0.5, 4));
    parts.push(`cz=${decimals(cropZoom, 4)}`, `cx=${focal[0]}`, `cy=${focal[1]}`, `ca=${decimals(cropAspect, 5)}`);
  }
  const bare = withoutFragment(src);
  return parts.length > 0 ? `${bare}#${parts.join('&')}` : bare;
}

/** The address with this size and crop in place of those that it has. */
export function imageSrcWithSize({ src, width, height, crop, framing }: SizedImage): string {
  const isCropped = hasImageCrop(crop);
  if (framing && isInForce(framing) && !isCropped) return formatImageFraming({ ...framing, src, width });
  const bare = withoutFragment(src);
  const [shownWidth, fullHeight] = [sideOf(width), sideOf(height)];
  if (shownWidth === null) return bare;
  const size = `${bare}#w=${Math.round(shownWidth)}`;
  return isCropped && fullHeight !== null ? `${size}&h=${Math.round(fullHeight)}&c=${formatImageCrop(crop)}` : size;
}

function isInForce({ cropZoom, cropAspect }: ImageFraming): boolean {
  return cropZoom !== null && cropAspect !== null;
}

function withoutFragment(src: string): string {
  return src.replace(PIXEL_FRAGMENT, '').replace(FRAMING_FRAGMENT, '');
}

function sideOf(value: number | null): number | null {
  return value !== null && Number.isFinite(value) && value > 0 ? clampImageSide(value) : null;
}

/** The shortest form of the number to so many decimals. */
function decimals(value: number, digits: number): string {
  return String(Number(value.toFixed(digits)));
}
