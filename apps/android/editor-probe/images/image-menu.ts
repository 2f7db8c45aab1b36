/** The app's menu of a picture, and its screen to crop one. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { fieldsOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import { updateAttributes } from '@/editor/document/changes';
import { isDrawingTitle } from '@/editor/plugins/images/drawing-title';
import { resizeCroppedImage } from '@/text/images/crop-geometry';
import { clampImageSide, type ImageCrop, imageCropLayout } from '@/text/images/image-crop';
import { cropOf, type NoteImage, readImageNode, sizeAttrs } from '@/text/images/note-image';
import { isNode, type NoteAttributes } from '@/text/note-schema/note-types';
import { appendMeetingShotMarker } from '@/text/transcript/shots/marker';
import { nearestNodeOfType, setNodeAttrsAtSelection } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import { applyImageCrop, imageCropOf, type ShownSize } from './image-crop';

/**
 * Reads and changes a picture's attributes for the app: its crop, width and caption. Cropping
 * takes two calls: the first sends position, source and present crop, and the second brings
 * position and source back, so that the answer can be matched to the picture it was meant for.
 * Resizing and captioning work on the image nearest the selection instead. The crop calculations
 * also need sizes measured from the picture on screen.
 */
export function sendImageCrop(view: EditorView): void {
  const { node, pos } = nearestNodeOfType(view.state, 'image');
  const image = readImageNode(node);
  if (image.src === '') throw new Error('select_block_first');
  sendEditorEvent('imageCrop', { pos, src: image.src, crop: imageCropOf(image, shownSize(view, pos)) });
}

/** Answers the event above: the picture must still be where it was. */
export function cropImage(view: EditorView, { pos, src, value }: UnknownRecord): void {
  // A missing position becomes -1, which fails the range check below and ends in the same error as
  // a picture that has moved.
  const position = numberFrom(pos) ?? -1;
  const { doc, tr } = view.state;
  const node = position >= 0 && position < doc.content.size ? doc.nodeAt(position) : null;
  // The position alone isn't enough: after an edit, another picture may stand there, so the source
  // must match as well.
  if (!isNode(node, 'image') || node.attrs.src !== src) throw new Error('selection_changed');
  const crop = applyImageCrop(readImageNode(node), shownSize(view, position), readCrop(value));
  updateAttributes(tr, position, node, crop);
  view.dispatch(tr);
}

export function resizeImage(view: EditorView, value: unknown): void {
  const image = readImageNode(nearestNodeOfType(view.state, 'image').node);
  // A width that can't be read as a number counts as 320.
  setNodeAttrsAtSelection(view, 'image', withVisibleWidth(image, clampImageSide(numberFrom(value) ?? 320)));
}

/**
 * For a drawing, the caption goes into the alt text and leaves the title alone, since the title is
 * what marks it as a drawing. For other pictures, the old title is passed along so that its marker
 * can be carried over to the new one.
 */
export function captionImage(view: EditorView, caption: string): void {
  const { title } = readImageNode(nearestNodeOfType(view.state, 'image').node);
  // Titles hold markers that tell what a picture is.
  const words = isDrawingTitle(title) ? { alt: caption } : { title: appendMeetingShotMarker(caption, title).trim() };
  setNodeAttrsAtSelection(view, 'image', words);
}

/** A cropped picture is scaled as a whole, or it would be squeezed. */
function withVisibleWidth(image: NoteImage, width: number): Partial<NoteAttributes<'image'>> {
  const crop = cropOf(image);
  if (!crop) return { width };
  // The resize takes a change in width, not a target: with 300 visible and 200 wanted, the right
  // edge moves by -100.
  return sizeAttrs(resizeCroppedImage(crop, 'right', width - imageCropLayout(crop).visibleWidth, 0, 1));
}

/**
 * Sizes are 0 when no picture is drawn at the position, and the natural size is also 0 before
 * loading; applyImageCrop refuses to work with that.
 */
function shownSize(view: EditorView, pos: number): ShownSize {
  const element = view.nodeDOM(pos);
  const picture = element instanceof Element ? element.querySelector('img') : null;
  const frame = picture?.closest('.qv-image-frame') ?? picture;
  return {
    natural: { width: picture?.naturalWidth ?? 0, height: picture?.naturalHeight ?? 0 },
    frameWidth: frame?.getBoundingClientRect().width ?? 0,
  };
}

/**
 * An edge that is missing or not a number counts as 0, so nothing is cut away there.
 */
function readCrop(value: unknown): ImageCrop {
  const given = fieldsOf(value);
  const edge = (name: keyof ImageCrop) => numberFrom(given[name]) ?? 0;
  return { left: edge('left'), top: edge('top'), right: edge('right'), bottom: edge('bottom') };
}
