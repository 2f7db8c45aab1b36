/**
 * The cover of a note is stored as one text: the address of an image, or `qv-cover:v1:1.5,0.25,0.75,1.3333|ADDRESS` with the zoom,
 * the focal point and the aspect of the image in front of it.
 */
import { clamp } from '@/domain/numbers';
import { numberFrom } from '@/domain/unknown-value';
import { DEFAULT_IMAGE_PLACEMENT, type ImagePlacement } from './crop-geometry';
import { MAX_CROP_ZOOM } from './image-crop';

export interface NoteCover {
  readonly src: string;
  readonly placement: ImagePlacement;
  /** Its width divided by its height, where that is known. */
  readonly imageAspect: number | null;
}

const PREFIX = 'qv-cover:v1:';

/** Null for what is no cover. */
export function parseNoteCover(value: string | null | undefined): NoteCover | null {
  if (!value) return null;
  if (isCoverImageSource(value)) return { src: value, placement: DEFAULT_IMAGE_PLACEMENT, imageAspect: null };
  const separator = value.indexOf('|');
  const src = value.slice(separator + 1);
  if (!value.startsWith(PREFIX) || separator < 0 || !isCoverImageSource(src)) return null;
  const [zoom, focalX, focalY, aspect] = value.slice(PREFIX.length, separator).split(',').map(numberFrom);
  if (zoom === undefined || focalX === undefined || focalY === undefined) return null;
  return { src, placement: withinBounds({ zoom, focalX, focalY }), imageAspect: aspect && aspect > 0 ? aspect : null };
}

/** How a note stores its cover. For the screen where the person chooses one. */
export function formatNoteCover(src: string, placement: ImagePlacement, imageAspect?: number | null): string {
  const { zoom, focalX, focalY } = withinBounds(placement);
  const hasAspect = imageAspect != null && Number.isFinite(imageAspect) && imageAspect > 0;
  const fields = [zoom, focalX, focalY, ...(hasAspect ? [clamp(imageAspect, 0.01, 100)] : [])];
  return `${PREFIX}${fields.map((field) => Number(field.toFixed(4))).join(',')}|${src}`;
}

/** For those who only need the file. */
export function coverImageSrc(value: string | null | undefined): string | null {
  return parseNoteCover(value)?.src ?? null;
}

export function isCoverImageSource(value: string): boolean {
  return value.startsWith('data:image/') || /^(?:https?|qv-vault):\/\//i.test(value);
}

function withinBounds({ zoom, focalX, focalY }: ImagePlacement): ImagePlacement {
  return { zoom: clamp(zoom, 1, MAX_CROP_ZOOM), focalX: clamp(focalX, 0, 1), focalY: clamp(focalY, 0, 1) };
}
