/**
 * The app shows a screen of its own to crop a picture: the page tells it what is cut away now, and stores what it answers.
 * What stays visible keeps its width on the page.
 */
import { framingToCropGeometry, type Size } from '@/text/images/crop-geometry';
import {
  hasImageCrop,
  type ImageCrop,
  imageCropLayout,
  MAX_IMAGE_WIDTH,
  NO_IMAGE_CROP,
  normalizeImageCrop,
} from '@/text/images/image-crop';
import { cropOf, framingOf, type NoteImage, sizeAttrs } from '@/text/images/note-image';
import type { NoteAttributes } from '@/text/note-schema/note-types';

/** The picture on screen; what isn't known of it is 0. */
export interface ShownSize {
  readonly natural: Size;
  readonly frameWidth: number;
}

/** A framing counts as the crop that shows the same. */
export function imageCropOf(image: NoteImage, { natural, frameWidth }: ShownSize): ImageCrop {
  const crop = cropOf(image)?.crop;
  if (crop) return crop;
  const framing = framingOf(image);
  if (!framing || natural.width === 0 || natural.height === 0) return NO_IMAGE_CROP;
  return framingToCropGeometry(natural, { displayWidth: image.width ?? frameWidth, ...framing }).crop;
}

export function applyImageCrop(image: NoteImage, shown: ShownSize, given: ImageCrop): Partial<NoteAttributes<'image'>> {
  const { natural, frameWidth } = shown;
  if (!(natural.width > 0 && natural.height > 0)) throw new Error('image_not_loaded');
  const crop = normalizeImageCrop(given);
  const before = cropOf(image);
  const visible = before ? imageCropLayout(before).visibleWidth : (image.width ?? (frameWidth || natural.width));
  if (!hasImageCrop(crop)) {
    const wasCropped = hasImageCrop(imageCropOf(image, shown));
    return { ...sizeAttrs({ width: visible, height: 1, crop }), ...(!wasCropped && { width: image.width }) };
  }
  const { visibleWidth: share } = imageCropLayout({ width: 1, height: 1, crop });
  const width = Math.min(visible / share, MAX_IMAGE_WIDTH);
  const height = Math.min((width * natural.height) / natural.width, MAX_IMAGE_WIDTH);
  return sizeAttrs({ width, height, crop });
}
