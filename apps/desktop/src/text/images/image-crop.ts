/**
 * What is cut away from an image, as fractions of its full size, so that a crop stays the same whatever size the image is
 * shown in. Every crop that is stored or drawn has been through `normalizeImageCrop`.
 */
import { clamp } from '@/domain/numbers';

export interface ImageCrop {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export const NO_IMAGE_CROP: ImageCrop = { left: 0, top: 0, right: 0, bottom: 0 };

/** What always stays visible of either side. */
export const MIN_VISIBLE_CROP_FRACTION = 0.02;

/** In pixels, for both sides. */
export const MAX_IMAGE_WIDTH = 12_000;

/** Over the size at which an image just covers its frame. */
export const MAX_CROP_ZOOM = 4;

/** The full size at which an image is drawn, in CSS pixels, and its crop. */
export interface ImageCropGeometry {
  readonly width: number;
  readonly height: number;
  readonly crop: ImageCrop;
}

export function hasImageCrop({ left, top, right, bottom }: ImageCrop): boolean {
  return Math.max(left, top, right, bottom) > 0;
}

export function normalizeImageCrop(crop: ImageCrop, minVisible = MIN_VISIBLE_CROP_FRACTION): ImageCrop {
  const most = 1 - clamp(minVisible, 0.001, 1);
  const [left, right] = fitEdges(crop.left, crop.right, most);
  const [top, bottom] = fitEdges(crop.top, crop.bottom, most);
  return { left, top, right, bottom };
}

function fitEdges(start: number, end: number, most: number): readonly [start: number, end: number] {
  const edges = [start, end].map((edge) => (Number.isFinite(edge) ? clamp(edge, 0, 1) : 0));
  const [first = 0, last = 0] = edges;
  const scale = first + last > most ? most / (first + last) : 1;
  return [first * scale, last * scale];
}

/** A crop is written in ten-thousandths of the image's side. */
const IMAGE_CROP_SCALE = 10_000;

/** The edges in the order left, top, right, bottom: "1000,0,1000,0" cuts a tenth from the left and the right. */
export function formatImageCrop(crop: ImageCrop): string {
  const { left, top, right, bottom } = normalizeImageCrop(crop);
  return [left, top, right, bottom].map((edge) => Math.round(edge * IMAGE_CROP_SCALE)).join(',');
}

/** A text that isn't four whole numbers gives no crop. */
export function parseImageCrop(text: string): ImageCrop {
  if (!/^\d+(?:,\d+){3}$/.test(text)) return NO_IMAGE_CROP;
  const [left = 0, top = 0, right = 0, bottom = 0] = text.split(',').map((edge) => Number(edge) / IMAGE_CROP_SCALE);
  return normalizeImageCrop({ left, top, right, bottom });
}

export function clampImageSide(side: number): number {
  return clamp(side, 1, MAX_IMAGE_WIDTH);
}

/** The visible size in pixels, and where the full image lies behind it, in percent of that size. */
export interface ImageCropLayout {
  readonly visibleWidth: number;
  readonly visibleHeight: number;
  readonly imageWidthPercent: number;
  readonly imageHeightPercent: number;
  readonly imageLeftPercent: number;
  readonly imageTopPercent: number;
}

export function imageCropLayout({ width, height, crop }: ImageCropGeometry): ImageCropLayout {
  const { left, top, right, bottom } = normalizeImageCrop(crop);
  const visibleX = Math.max(MIN_VISIBLE_CROP_FRACTION, 1 - left - right);
  const visibleY = Math.max(MIN_VISIBLE_CROP_FRACTION, 1 - top - bottom);
  return {
    visibleWidth: width * visibleX,
    visibleHeight: height * visibleY,
    imageWidthPercent: 100 / visibleX,
    imageHeightPercent: 100 / visibleY,
    imageLeftPercent: -(left / visibleX) * 100,
    imageTopPercent: -(top / visibleY) * 100,
  };
}
