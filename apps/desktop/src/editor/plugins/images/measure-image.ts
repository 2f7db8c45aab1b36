/** The size and the crop of a picture as it is on screen. A narrow page shows it smaller than the note says. */
import { framingToCropGeometry } from '@/text/images/crop-geometry';
import { type ImageCropGeometry, imageCropLayout, NO_IMAGE_CROP } from '@/text/images/image-crop';
import { cropOf, framingOf, type NoteImage } from '@/text/images/note-image';
import type { ImageFrame } from './image-frame';

export interface MeasuredImage {
  readonly geometry: ImageCropGeometry;
  /** Pixels of the screen for one of the geometry. */
  readonly scaleX: number;
  readonly scaleY: number;
}

/** Null for a picture that isn't there, or can't be seen. */
export function measureImage({ frame, picture }: ImageFrame, image: NoteImage): MeasuredImage | null {
  const { naturalWidth, naturalHeight } = picture;
  const frameBox = frame.getBoundingClientRect();
  const box = picture.getBoundingClientRect();
  if (naturalWidth === 0 || naturalHeight === 0 || box.width === 0 || box.height === 0) return null;

  const natural = { width: naturalWidth, height: naturalHeight };
  const framing = framingOf(image);
  const displayWidth = image.width ?? frameBox.width;
  const geometry = framing ? framingToCropGeometry(natural, { displayWidth, ...framing }) : cropOf(image);
  if (!geometry) {
    return { geometry: { width: box.width, height: box.height, crop: NO_IMAGE_CROP }, scaleX: 1, scaleY: 1 };
  }
  const { visibleWidth, visibleHeight } = imageCropLayout(geometry);
  return { geometry, scaleX: frameBox.width / visibleWidth, scaleY: frameBox.height / visibleHeight };
}
