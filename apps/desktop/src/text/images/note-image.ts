/**
 * A picture of a note, every value checked: read from its node, its address in Markdown, or an element that shows it, and
 * written as any of them.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { textOrNull } from '@/domain/unknown-value';
import type { NoteAttributes } from '../note-schema/note-types';
import type { ImagePlacement } from './crop-geometry';
import {
  hasImageCrop,
  type ImageCropGeometry,
  MAX_IMAGE_WIDTH,
  NO_IMAGE_CROP,
  normalizeImageCrop,
  parseImageCrop,
} from './image-crop';
import { IMAGE_CROP_ATTR, IMAGE_HEIGHT_ATTR, IMAGE_WIDTH_ATTR, type ShownImage } from './image-html';
import { type ImageFraming, imageSrcWithSize, parseImageFraming, parseImageUrlFragment } from './image-url-fragment';

/** A framing is in force when its zoom and its aspect are set. */
export type NoteImage = ShownImage & ImageFraming;

export function readImageNode(node: Pick<Node, 'attrs'>): NoteImage {
  const attrs = node.attrs as NoteAttributes<'image'>;
  const numberOr = <Fallback>(value: unknown, fallback: Fallback) => (typeof value === 'number' ? value : fallback);
  return {
    src: textOrNull(attrs.src) ?? '',
    alt: textOrNull(attrs.alt) ?? '',
    title: textOrNull(attrs.title) ?? '',
    width: readImageDimension(attrs.width),
    height: readImageDimension(attrs.height),
    crop: normalizeImageCrop({
      left: numberOr(attrs.cropLeft, 0),
      top: numberOr(attrs.cropTop, 0),
      right: numberOr(attrs.cropRight, 0),
      bottom: numberOr(attrs.cropBottom, 0),
    }),
    cropZoom: readImageDimension(attrs.cropZoom),
    cropX: numberOr(attrs.cropX, null),
    cropY: numberOr(attrs.cropY, null),
    cropAspect: readImageDimension(attrs.cropAspect),
  };
}

export function imageNodeAttrs({ crop, ...image }: NoteImage): NoteAttributes<'image'> {
  const { left: cropLeft, top: cropTop, right: cropRight, bottom: cropBottom } = crop;
  return { ...image, cropLeft, cropTop, cropRight, cropBottom };
}

/** The size of the whole picture and what is cut away of it; null where nothing is. */
export function cropOf({ width, height, crop }: NoteImage): ImageCropGeometry | null {
  return width !== null && height !== null && hasImageCrop(crop) ? { width, height, crop } : null;
}

interface NoteImageFraming {
  readonly placement: ImagePlacement;
  readonly aspect: number;
}

/** How the picture lies in its frame, where that is stored as a zoom around a point; a crop in pixels goes before it. */
export function framingOf(image: NoteImage): NoteImageFraming | null {
  const { cropZoom: zoom, cropAspect: aspect, cropX, cropY } = image;
  if (zoom === null || aspect === null || cropOf(image)) return null;
  return { aspect, placement: { zoom, focalX: cropX ?? 0.5, focalY: cropY ?? 0.5 } };
}

/** What a node gets to show its whole picture. */
export const UNCROPPED: Partial<NoteAttributes<'image'>> = {
  height: null,
  cropLeft: 0,
  cropTop: 0,
  cropRight: 0,
  cropBottom: 0,
  cropZoom: null,
  cropX: null,
  cropY: null,
  cropAspect: null,
};

/** The attributes of a picture that the person has resized or cropped: whole pixels, and no framing any more. */
export function sizeAttrs({ width, height, crop: given }: ImageCropGeometry): Partial<NoteAttributes<'image'>> {
  const crop = normalizeImageCrop(given);
  const cropped = {
    height: Math.round(height),
    cropLeft: crop.left,
    cropTop: crop.top,
    cropRight: crop.right,
    cropBottom: crop.bottom,
  };
  return { ...UNCROPPED, width: Math.round(width), ...(hasImageCrop(crop) && cropped) };
}

/** A number above 0, also from a text such as "12.5"; null for anything else. */
function readImageDimension(value: unknown): number | null {
  const isDecimal = typeof value === 'string' && /^(?:\d+(?:\.\d*)?|\.\d+)$/.test(value.trim());
  const size = isDecimal ? Number(value) : value;
  return typeof size === 'number' && Number.isFinite(size) && size > 0 ? Math.min(size, MAX_IMAGE_WIDTH) : null;
}

type SizedAddress = Omit<NoteImage, 'alt' | 'title'>;

export function readImageUrl(url: string): SizedAddress {
  const { src, width, height, crop } = parseImageUrlFragment(url);
  const { cropZoom, cropX, cropY, cropAspect } = parseImageFraming(url);
  return { src, width, height, crop, cropZoom, cropX, cropY, cropAspect };
}

/** The address with the size, the crop or the framing at its end. One without any of them stays as it was typed. */
export function imageUrl(image: SizedAddress): string {
  const isPlain = image.width === null && image.cropZoom === null;
  return isPlain ? image.src : imageSrcWithSize({ ...image, framing: image });
}

/** The address of a picture on a page. It names the framing, if there is any, because nothing else there does. */
export function shownImageUrl(image: NoteImage): string {
  return framingOf(image) ? imageUrl(image) : image.src;
}

/** Reads an image of a page, or of a note that was copied as HTML; `frame` is the element that shows a part of it. */
export function readImageElement(picture: Element, frame: Element | null = null): NoteImage {
  const stored = (name: string) => frame?.getAttribute(name) ?? picture.getAttribute(name);
  const inUrl = readImageUrl(picture.getAttribute('src') ?? '');
  const width =
    readImageDimension(stored(IMAGE_WIDTH_ATTR)) ??
    inUrl.width ??
    readImageDimension(picture.getAttribute('width')) ??
    readImageDimension(/(?:^|;)\s*width:\s*([\d.]+)px/i.exec(picture.getAttribute('style') ?? '')?.[1]);
  const height = readImageDimension(stored(IMAGE_HEIGHT_ATTR)) ?? inUrl.height;
  const written = stored(IMAGE_CROP_ATTR);
  const given = written === null ? inUrl.crop : parseImageCrop(written);
  const crop = width !== null && height !== null ? given : NO_IMAGE_CROP;
  const alt = picture.getAttribute('alt') ?? '';
  return {
    ...inUrl,
    alt,
    title: picture.getAttribute('title') ?? alt,
    width,
    height: hasImageCrop(crop) ? height : null,
    crop,
  };
}
