/**
 * How an image of a note stands in HTML. A cropped one lies behind a frame that shows a part of it, so that it looks
 * cropped in other programs too; both elements carry the size and the crop, from which the editor reads them again.
 */
import { openingTag } from '../note-text/html-code';
import {
  formatImageCrop,
  hasImageCrop,
  type ImageCrop,
  type ImageCropGeometry,
  imageCropLayout,
  MAX_IMAGE_WIDTH,
  parseImageCrop,
} from './image-crop';

export const IMAGE_CROP_FRAME_ATTR = 'data-qv-image-crop-frame';
export const IMAGE_WIDTH_ATTR = 'data-qv-image-width';
export const IMAGE_HEIGHT_ATTR = 'data-qv-image-height';
export const IMAGE_CROP_ATTR = 'data-qv-image-crop';

type HtmlAttributes = Readonly<Record<string, string>>;

export interface ShownImage {
  readonly src: string;
  readonly alt: string;
  readonly title: string;
  readonly width: number | null;
  readonly height: number | null;
  readonly crop: ImageCrop;
}

export interface ImageAttributes {
  readonly image: HtmlAttributes;
  /** Of the span around a cropped image. */
  readonly frame?: HtmlAttributes;
}

export function imageAttributes({ src, alt, title, width, height, crop }: ShownImage): ImageAttributes {
  const own = { src, alt, title };
  if (width !== null && height !== null && hasImageCrop(crop)) {
    const { frame, image } = cropFrameAttributes({ width, height, crop });
    return { frame, image: { ...own, ...image } };
  }
  return { image: width === null ? own : { ...own, style: `width: ${Math.round(width)}px` } };
}

/** The image as HTML text. */
export function imageHtml(shown: ShownImage): string {
  const { image, frame } = imageAttributes(shown);
  const element = openingTag('img', image);
  return frame ? `${openingTag('span', frame)}${element}</span>` : element;
}

/** The HTML attributes of a cropped image and of the frame around it. */
export function cropFrameAttributes(geometry: ImageCropGeometry): Required<ImageAttributes> {
  const layout = imageCropLayout(geometry);
  const [width, height] = [layout.visibleWidth, layout.visibleHeight].map((side) => Math.max(1, Math.round(side)));
  const percent = (value: number) => `${Number(value.toFixed(4))}%`;
  const stored = {
    [IMAGE_WIDTH_ATTR]: String(Math.round(geometry.width)),
    [IMAGE_HEIGHT_ATTR]: String(Math.round(geometry.height)),
    [IMAGE_CROP_ATTR]: formatImageCrop(geometry.crop),
  };
  return {
    frame: {
      [IMAGE_CROP_FRAME_ATTR]: 'true',
      ...stored,
      style:
        `position:relative;display:inline-block;overflow:hidden;width:${width}px;max-width:100%;` +
        `aspect-ratio:${width}/${height};vertical-align:middle;border-radius:10px`,
    },
    image: {
      ...stored,
      width: String(width),
      height: String(height),
      style:
        `position:absolute;display:block;max-width:none;width:${percent(layout.imageWidthPercent)};` +
        `height:${percent(layout.imageHeightPercent)};left:${percent(layout.imageLeftPercent)};` +
        `top:${percent(layout.imageTopPercent)};margin:0`,
    },
  };
}

/** The size and crop of an image, read from the frame around it; null without such a frame. */
export function readCropFrame(image: Element): ImageCropGeometry | null {
  const frame = image.parentElement;
  if (frame?.localName !== 'span' || frame.getAttribute(IMAGE_CROP_FRAME_ATTR) !== 'true') return null;
  if (frame.childNodes.length !== 1) return null;
  const [width, height] = [IMAGE_WIDTH_ATTR, IMAGE_HEIGHT_ATTR].map((name) => sideFrom(image.getAttribute(name)));
  const crop = parseImageCrop(image.getAttribute(IMAGE_CROP_ATTR) ?? '');
  return width && height && hasImageCrop(crop) ? { width, height, crop } : null;
}

function sideFrom(text: string | null): number | null {
  const side = /^\d+$/.test(text ?? '') ? Number(text) : 0;
  return side > 0 && side <= MAX_IMAGE_WIDTH ? side : null;
}
