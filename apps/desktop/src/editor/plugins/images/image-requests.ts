/** What a person asks of a picture in the note that the screen around the editor then shows: the gallery, and its framing. */
import type { EditorView } from '@milkdown/kit/prose/view';

import { numberFrom, trimmedText } from '@/domain/unknown-value';
import { cropToPlacement, DEFAULT_IMAGE_PLACEMENT } from '@/text/images/crop-geometry';
import { titleWithoutMarkers } from '@/text/images/image-title';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { isImageAttachment, isOpenableAttachmentUrl } from '../../schema/attachment-block';
import { cropOf, framingOf, readImageNode } from '@/text/images/note-image';
import {
  cropOpenerOf,
  type GalleryItem,
  galleryOpenerOf,
  type NoteGallery,
  resolveImageDisplaySrc,
} from './image-services';

/** All pictures of the note, attached ones too, beginning with the one at this position. */
export function noteGalleryItems(view: EditorView, pos: number): NoteGallery {
  // The position is kept next to each item because pictures without an address are left out, so an
  // index in the gallery isn't the count of nodes in the note.
  const found: { readonly item: GalleryItem; readonly position: number }[] = [];
  view.state.doc.descendants((node, position) => {
    const item = isNode(node, 'image')
      ? imageItem(view, node, position)
      : isNode(node, 'attachment_block')
        ? attachmentItem(view, node, position)
        : null;
    if (item) found.push({ item, position });
  });
  const index = found.findIndex(({ position }) => position === pos);
  // If the picture asked for isn't among the items, findIndex gives -1 and the gallery begins with
  // the first one.
  return { items: found.map(({ item }) => item), index: Math.max(0, index) };
}

function imageItem(view: EditorView, node: NoteNode<'image'>, position: number): GalleryItem | null {
  const stored = trimmedText(node.attrs.src);
  const src = resolveImageDisplaySrc(view, stored);
  const [alt, title] = [trimmedText(node.attrs.alt), titleWithoutMarkers(trimmedText(node.attrs.title))];
  // The position is part of the id, so the same picture used twice in a note gives two different
  // items.
  return src === '' ? null : { id: `editor:${position}:${stored}`, src, alt, title, sourceKind: 'editor' };
}

function attachmentItem(
  view: EditorView,
  { attrs }: NoteNode<'attachment_block'>,
  position: number,
): GalleryItem | null {
  const [url, name, mime] = [trimmedText(attrs.url), trimmedText(attrs.name), trimmedText(attrs.mime)];
  // An attachment counts only if it has an address that may be opened and is a picture by its
  // type, address or name. Anything else stays out of the gallery.
  if (url === '' || !isOpenableAttachmentUrl(url) || !isImageAttachment({ mime, src: url, name })) return null;
  const src = resolveImageDisplaySrc(view, url);
  const file = { mime, bytes: numberFrom(attrs.size) ?? null };
  return { id: `attachment:${position}:${url}`, src, alt: name, title: name, sourceKind: 'attachment', ...file };
}

/**
 * Answers whether a gallery was opened. Callers use this to decide if they have dealt with the key
 * that asked for it.
 */
export function openNoteGallery(view: EditorView, pos: number, opener: HTMLElement | null): boolean {
  const open = galleryOpenerOf(view);
  const gallery = noteGalleryItems(view, pos);
  if (!open || gallery.items.length === 0) return false;
  open({ ...gallery, opener });
  return true;
}

/**
 * In pixels. The lower bound for a measured width, and the width to assume when there is no frame
 * to measure.
 */
const LEAST_DISPLAY_WIDTH = 40;
const UNKNOWN_DISPLAY_WIDTH = 320;

/** False where nothing can frame it, or no picture is at this position. */
export function openImageCrop(view: EditorView, pos: number, opener: HTMLElement | null): boolean {
  const open = cropOpenerOf(view);
  const node = view.state.doc.nodeAt(pos);
  if (!open || !isNode(node, 'image')) return false;
  const image = readImageNode(node);
  if (image.src === '') return false;
  const crop = cropOf(image);
  // A picture that was never framed starts from the default placement, and a null aspect stands
  // for the whole of it.
  const framing = framingOf(image) ?? { placement: DEFAULT_IMAGE_PLACEMENT, aspect: null };
  // A crop brings its own display width. Otherwise the stored width is used, and only without one
  // is the picture measured on screen.
  const shown = crop ? cropToPlacement(crop) : { ...framing, displayWidth: image.width ?? shownWidth(view, pos) };
  // The node goes along with its position, so that whoever answers later can tell whether the same
  // picture still lies there.
  open({ view, pos, node, src: resolveImageDisplaySrc(view, image.src), opener, ...shown });
  return true;
}

/**
 * Measures the frame as it is drawn. Without a frame the answer is 320; one that isn't laid out
 * measures 0 and is raised to 40.
 */
function shownWidth(view: EditorView, pos: number): number {
  const element = view.nodeDOM(pos);
  const frame = element instanceof Element ? element.querySelector('.qv-image-frame') : null;
  const width = frame?.getBoundingClientRect().width ?? UNKNOWN_DISPLAY_WIDTH;
  return Math.max(LEAST_DISPLAY_WIDTH, Math.round(width));
}
