/**
 * Moves and sizes of a cropped image: what a drag at one of its edges does, and the way between the stored crop and the
 * zoom and focal point with which people choose it.
 */
import { clamp } from '@/domain/numbers';
import {
  clampImageSide,
  type ImageCropGeometry,
  imageCropLayout,
  MAX_CROP_ZOOM,
  MAX_IMAGE_WIDTH,
  MIN_VISIBLE_CROP_FRACTION,
  normalizeImageCrop,
} from './image-crop';

export const MIN_CROP_SIZE_PX = 40;

export type ImageEdge = 'left' | 'right' | 'top' | 'bottom';

/** Moves one edge of the crop; the image behind it stays where it is. The distance is in pixels of the image as drawn. */
export function dragImageCropEdge(
  { width, height, crop }: ImageCropGeometry,
  edge: ImageEdge,
  dx: number,
  dy: number,
  minSide = MIN_CROP_SIZE_PX,
): ImageCropGeometry {
  const [fullWidth, fullHeight] = [clampImageSide(width), clampImageSide(height)];
  const { left, top, right, bottom } = normalizeImageCrop(crop);
  const x = dragSide([left * fullWidth, (1 - right) * fullWidth], fullWidth, minSide, pick(edge, 'left', 'right', dx));
  const y = dragSide(
    [top * fullHeight, (1 - bottom) * fullHeight],
    fullHeight,
    minSide,
    pick(edge, 'top', 'bottom', dy),
  );
  const dragged = {
    left: x.start / fullWidth,
    right: 1 - x.end / fullWidth,
    top: y.start / fullHeight,
    bottom: 1 - y.end / fullHeight,
  };
  const minVisible = Math.min(x.least / fullWidth, y.least / fullHeight, MIN_VISIBLE_CROP_FRACTION);
  return { width: fullWidth, height: fullHeight, crop: normalizeImageCrop(dragged, minVisible) };
}

/** How far the start and the end of a side move when this edge does. */
function pick(edge: ImageEdge, start: ImageEdge, end: ImageEdge, distance: number): readonly [number, number] {
  return [edge === start ? distance : 0, edge === end ? distance : 0];
}

/** A side that is already shorter than the least length doesn't shrink further. */
function dragSide(
  [start, end]: readonly [number, number],
  full: number,
  minSide: number,
  [startBy, endBy]: readonly [number, number],
) {
  const least = Math.max(1, Math.min(minSide, end - start));
  return {
    least,
    start: startBy === 0 ? start : clamp(start + startBy, 0, end - least),
    end: endBy === 0 ? end : clamp(end + endBy, start + least, full),
  };
}

/** Scales the whole image so that its visible part follows the dragged edge. */
export function resizeCroppedImage(
  { width, height, crop }: ImageCropGeometry,
  edge: ImageEdge,
  dx: number,
  dy: number,
  minSide = MIN_CROP_SIZE_PX,
): ImageCropGeometry {
  const [fullWidth, fullHeight] = [width, height].map((side) => clampImageSide(Number.isFinite(side) ? side : 1));
  const full = { width: fullWidth ?? 1, height: fullHeight ?? 1, crop: normalizeImageCrop(crop) };
  const { visibleWidth, visibleHeight } = imageCropLayout(full);
  const visible = edge === 'left' || edge === 'right' ? visibleWidth : visibleHeight;
  const change = { left: -dx, right: dx, top: -dy, bottom: dy }[edge];
  const scale = clamp(
    Math.max(Math.min(minSide, visible), visible + change) / visible,
    Math.max(1 / full.width, 1 / full.height),
    Math.min(MAX_IMAGE_WIDTH / full.width, MAX_IMAGE_WIDTH / full.height),
  );
  return { ...full, width: full.width * scale, height: full.height * scale };
}

// Zoom and focal point

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The focal point is the point of the image under the middle of its frame, in fractions of the image. */
export interface ImagePlacement {
  readonly zoom: number;
  readonly focalX: number;
  readonly focalY: number;
}

export const DEFAULT_IMAGE_PLACEMENT: ImagePlacement = { zoom: 1, focalX: 0.5, focalY: 0.5 };

/** An image in its frame: at zoom 1 and without a pan it just covers the frame, with its middle in the middle. */
export interface CropState {
  readonly zoom: number;
  readonly panX: number;
  readonly panY: number;
}

interface FramedImage {
  /** As wide as the image is to be shown. */
  readonly displayWidth: number;
  readonly aspect: number;
  readonly placement: ImagePlacement;
}

/** For images that were stored with a zoom and a focal point: the share of what is cut away on either side of that point. */
export function framingToCropGeometry(
  natural: Size,
  { displayWidth, aspect, placement }: FramedImage,
): ImageCropGeometry {
  const frame = { width: displayWidth, height: displayWidth / aspect };
  const scale = coverScale(natural, frame) * placement.zoom;
  const [width, height] = [natural.width * scale, natural.height * scale];
  const cutX = Math.max(0, 1 - frame.width / width);
  const cutY = Math.max(0, 1 - frame.height / height);
  const { focalX, focalY } = placement;
  const crop = { left: cutX * focalX, right: cutX * (1 - focalX), top: cutY * focalY, bottom: cutY * (1 - focalY) };
  return { width, height, crop: normalizeImageCrop(crop) };
}

export function cropToPlacement(geometry: ImageCropGeometry): FramedImage {
  const { left, top, right, bottom } = normalizeImageCrop(geometry.crop);
  const { visibleWidth, visibleHeight } = imageCropLayout(geometry);
  return {
    displayWidth: visibleWidth,
    aspect: visibleWidth / visibleHeight,
    placement: {
      zoom: 1 / Math.max(1 - left - right, 1 - top - bottom),
      focalX: (1 + left - right) / 2,
      focalY: (1 + top - bottom) / 2,
    },
  };
}

export function placementToCropGeometry(
  natural: Size,
  { displayWidth, aspect, placement }: FramedImage,
): ImageCropGeometry {
  const frame = { width: displayWidth, height: displayWidth / aspect };
  const maxZoom = Math.max(MAX_CROP_ZOOM, placement.zoom);
  const state = placementToPan(natural, frame, placement, maxZoom);
  const { sx, sy, sw, sh } = cropSourceRect(natural, frame, state, maxZoom);
  const scale = coverScale(natural, frame) * state.zoom;
  const crop = {
    left: sx / natural.width,
    top: sy / natural.height,
    right: 1 - (sx + sw) / natural.width,
    bottom: 1 - (sy + sh) / natural.height,
  };
  return { width: natural.width * scale, height: natural.height * scale, crop: normalizeImageCrop(crop) };
}

/** The scale at which the image just covers the frame. */
export function coverScale(image: Size, frame: Size): number {
  return Math.max(frame.width / Math.max(1, image.width), frame.height / Math.max(1, image.height));
}

/** Keeps the frame covered. */
export function clampCropPan(image: Size, frame: Size, { zoom, panX, panY }: CropState): CropState {
  const scale = coverScale(image, frame) * Math.max(1, zoom);
  const mostX = Math.max(0, (image.width * scale - frame.width) / 2);
  const mostY = Math.max(0, (image.height * scale - frame.height) / 2);
  return { zoom, panX: clamp(panX, -mostX, mostX), panY: clamp(panY, -mostY, mostY) };
}

/** The part of the image that the frame shows, in the image's own pixels. */
export function cropSourceRect(image: Size, frame: Size, state: CropState, maxZoom = MAX_CROP_ZOOM) {
  const { scale, x, y } = imageInFrame(image, frame, state, maxZoom);
  const [sx, sy] = [Math.max(0, -x / scale), Math.max(0, -y / scale)];
  return {
    sx,
    sy,
    sw: Math.max(1, Math.min(image.width - sx, frame.width / scale)),
    sh: Math.max(1, Math.min(image.height - sy, frame.height / scale)),
  };
}

export function placementToFocal(image: Size, frame: Size, state: CropState, maxZoom = MAX_CROP_ZOOM): ImagePlacement {
  const { zoom, scale, x, y } = imageInFrame(image, frame, state, maxZoom);
  return {
    zoom,
    focalX: clamp((frame.width / 2 - x) / Math.max(1, image.width * scale), 0, 1),
    focalY: clamp((frame.height / 2 - y) / Math.max(1, image.height * scale), 0, 1),
  };
}

export function placementToPan(
  image: Size,
  frame: Size,
  placement: ImagePlacement,
  maxZoom = MAX_CROP_ZOOM,
): CropState {
  const zoom = clamp(placement.zoom, 1, maxZoom);
  const scale = coverScale(image, frame) * zoom;
  return clampCropPan(image, frame, {
    zoom,
    panX: image.width * scale * (0.5 - clamp(placement.focalX, 0, 1)),
    panY: image.height * scale * (0.5 - clamp(placement.focalY, 0, 1)),
  });
}

/** Where the image's upper left corner lies in the frame. */
function imageInFrame(image: Size, frame: Size, state: CropState, maxZoom: number) {
  const zoom = clamp(state.zoom, 1, maxZoom);
  const scale = coverScale(image, frame) * zoom;
  const { panX, panY } = clampCropPan(image, frame, { ...state, zoom });
  return {
    zoom,
    scale,
    x: (frame.width - image.width * scale) / 2 + panX,
    y: (frame.height - image.height * scale) / 2 + panY,
  };
}

interface CropTarget {
  readonly maxOutputWidth: number;
  readonly aspect: number;
}

export function cropOutputSize({ maxOutputWidth, aspect }: CropTarget): Size {
  const width = Math.max(1, Math.round(maxOutputWidth));
  return { width, height: Math.max(1, Math.round(width / aspect)) };
}
