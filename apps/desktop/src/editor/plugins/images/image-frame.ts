/** Draws a picture in its frame: whole, or the part of it that its crop or its framing leaves. */
import { type ImageCropGeometry, imageCropLayout } from '@/text/images/image-crop';
import { cropFrameAttributes } from '@/text/images/image-html';
import { cropOf, framingOf, type NoteImage } from '@/text/images/note-image';

export interface ImageFrame {
  readonly frame: HTMLElement;
  readonly picture: HTMLImageElement;
}

/**
 * In pixels, for a framed picture with no stored width whose file hasn't loaded, as naturalWidth
 * is 0 until then.
 */
const UNKNOWN_WIDTH = 320;

/**
 * A crop wins over a framing, and a framing over a plain width. With none of them the picture
 * keeps the size that the style sheet gives it.
 */
export function showImage({ frame, picture }: ImageFrame, image: NoteImage): void {
  const crop = cropOf(image);
  if (crop) {
    showCrop({ frame, picture }, crop);
    return;
  }
  clear({ frame, picture });
  const { width } = image;
  const framing = framingOf(image);
  if (!framing) {
    if (width !== null) picture.style.width = `${Math.round(width)}px`;
    return;
  }
  const { zoom, focalX, focalY } = framing.placement;
  // Fractions become percentages: a focalX of 0.25 gives 25%. The same point serves as object
  // position and as origin of the scaling, so zooming keeps it in its place.
  const focus = `${focalX * 100}% ${focalY * 100}%`;
  Object.assign(frame.style, {
    width: `${width ?? (picture.naturalWidth || UNKNOWN_WIDTH)}px`,
    aspectRatio: String(framing.aspect),
    overflow: 'hidden',
  });
  Object.assign(picture.style, {
    position: 'absolute',
    inset: '0',
    width: '100%',
    height: '100%',
    objectFit: 'cover',
    objectPosition: focus,
    transformOrigin: focus,
    transform: `scale(${zoom})`,
  });
}

/** Shows a cropped picture, also while the crop is being changed. */
export function showCrop({ frame, picture }: ImageFrame, geometry: ImageCropGeometry): void {
  // Runs on each move of a drag, so what the last geometry left behind has to go first.
  clear({ frame, picture });
  const layout = imageCropLayout(geometry);
  // Only the other attributes are taken over; the style is set property by property below.
  const { style: _frameStyle, ...frameData } = cropFrameAttributes(geometry).frame;
  for (const [name, value] of Object.entries(frameData)) frame.setAttribute(name, value);
  frame.classList.add(CROPPED);
  Object.assign(frame.style, {
    width: `${Number(Math.max(1, layout.visibleWidth).toFixed(4))}px`,
    aspectRatio: `${layout.visibleWidth} / ${layout.visibleHeight}`,
    overflow: 'hidden',
  });
  Object.assign(picture.style, {
    position: 'absolute',
    maxInlineSize: 'none',
    width: `${layout.imageWidthPercent}%`,
    height: `${layout.imageHeightPercent}%`,
    left: `${layout.imageLeftPercent}%`,
    top: `${layout.imageTopPercent}%`,
  });
}

const CROPPED = 'qv-image-frame--cropped';

/**
 * Takes away whole style attributes, so nothing else may keep inline styles on these two elements.
 * getAttributeNames gives a list of its own, so removing attributes while going through it skips
 * none.
 */
function clear({ frame, picture }: ImageFrame): void {
  frame.classList.remove(CROPPED);
  frame.removeAttribute('style');
  picture.removeAttribute('style');
  for (const name of frame.getAttributeNames()) if (name.startsWith('data-qv-image-')) frame.removeAttribute(name);
}
