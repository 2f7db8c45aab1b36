/**
 * Shows one picture of the note over the whole screen. The app has the buttons for it: it asks for the next picture, another
 * zoom, or the end, and is told each time which picture shows.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { clamp } from '@/domain/numbers';
import type { UnknownRecord } from '@/domain/unknown-value';
import { translateNow } from '@/foundation/i18n/translate';
import { titleWithoutMarkers } from '@/text/images/image-title';
import { readImageNode } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { reportEditorError, sendEditorEvent } from '../bridge/events';
import { toMediaProxyUrl } from '../page/media-url';
import './gallery.css';

/**
 * Lays one picture of the note over the screen and keeps its index and zoom between the app's
 * requests. Each request gathers the pictures anew from the document, adjusts that shared state by
 * its code, then draws the picture and reports its place. Pinching changes the same zoom directly
 * in the layer, so a later zoom step continues from where the fingers left it.
 */
interface GalleryEntry {
  readonly src: string;
  readonly title: string;
  readonly pos: number;
}

const ZOOM = { step: 0.25, least: 0.25, most: 5 };

/** What the app asks for, by its numbers. */
const OPEN = 199;
const STEP = 200;
const ZOOM_STEP = 201;
const FIT = 202;
const ACTUAL_SIZE = 203;
const RETRY = 1266;

/**
 * Outlives single requests: stepping to another picture keeps the zoom, and only opening resets
 * both values.
 */
const state = { index: 0, zoom: 1 };

export function showImageGallery(view: EditorView, code: number, { previous, out }: UnknownRecord): void {
  const entries = galleryEntries(view);
  if (entries.length === 0) {
    sendEditorEvent('galleryUnavailable');
    reportEditorError(translateNow('editor.image.none'));
    return;
  }
  if (code === OPEN) Object.assign(state, { index: nearestEntry(entries, view.state.selection.from), zoom: 1 });
  // The note may have lost pictures since the last request, so the index is held within the list
  // before it is used.
  state.index = Math.min(state.index, entries.length - 1);
  // Adding the length keeps the remainder from going negative: with 4 pictures, going back from 0
  // gives 3.
  if (code === STEP) state.index = (state.index + (previous === true ? -1 : 1) + entries.length) % entries.length;
  if (code === ZOOM_STEP) state.zoom = clampZoom(state.zoom + (out === true ? -ZOOM.step : ZOOM.step));
  if (code === FIT) state.zoom = 1;

  const entry = entries[state.index];
  if (!entry) return;
  showEntry(entry, code);
  sendEditorEvent('gallery', { index: state.index + 1, total: entries.length, title: entry.title });
}

function galleryEntries({ state: { doc } }: EditorView): GalleryEntry[] {
  const entries: GalleryEntry[] = [];
  doc.descendants((node, pos) => {
    if (!isNode(node, 'image')) return;
    const { src, title, alt } = readImageNode(node);
    entries.push({ src, title: titleWithoutMarkers(title) || alt, pos });
  });
  return entries;
}

function nearestEntry(entries: readonly GalleryEntry[], position: number): number {
  const distances = entries.map(({ pos }) => Math.abs(pos - position));
  // Of two equally near pictures, the earlier one in the note wins.
  return distances.indexOf(Math.min(...distances));
}

function clampZoom(zoom: number): number {
  return clamp(zoom, ZOOM.least, ZOOM.most);
}

function showEntry({ src, title }: GalleryEntry, code: number): void {
  const layer = document.querySelector<HTMLElement>('.editor-gallery') ?? createLayer();
  const image = new Image();
  image.alt = title;
  const shown = toMediaProxyUrl(src);
  // The changing number makes the address differ from the failed one, so that the picture is
  // requested again. Appending it with "&" relies on the proxy address already having a query.
  image.src = code === RETRY && /^https:/i.test(src) ? `${shown}&retry=${Date.now()}` : shown;
  // The natural size is known only once the picture has loaded, so whatever depends on it waits
  // until then.
  image.addEventListener('load', () => {
    const { naturalWidth, naturalHeight } = image;
    image.style.setProperty('--natural-width', `${naturalWidth}px`);
    image.style.setProperty('--aspect', String(naturalWidth / naturalHeight));
    // Dividing by the present zoom gives the width at zoom 1. A picture 1200 wide, drawn 600 wide
    // at zoom 2, is 300 wide at zoom 1 and so needs zoom 4.
    if (code === ACTUAL_SIZE) zoomTo(layer, naturalWidth / (image.getBoundingClientRect().width / state.zoom));
  });
  image.addEventListener('error', () => reportEditorError(translateNow('editor.image.loadFailed')));
  layer.replaceChildren(image);
  zoomTo(layer, state.zoom);
}

function createLayer(): HTMLElement {
  const layer = document.createElement('div');
  layer.className = 'editor-gallery';
  let pinch: { readonly distance: number; readonly zoom: number } | null = null;
  // Each pinch remembers its starting distance and zoom, and moves are measured against these:
  // from 100 to 150 pixels apart, zoom 1 becomes 1.5.
  layer.addEventListener('touchstart', ({ touches }) => {
    const distance = fingerDistance(touches);
    pinch = distance === null ? null : { distance, zoom: state.zoom };
  });
  // Must not be passive, or preventDefault would have no effect and the page could scroll during
  // the pinch.
  layer.addEventListener(
    'touchmove',
    (event) => {
      const distance = fingerDistance(event.touches);
      if (!pinch || distance === null) return;
      event.preventDefault();
      zoomTo(layer, clampZoom((pinch.zoom * distance) / pinch.distance));
    },
    { passive: false },
  );
  (document.getElementById('root') ?? document.body).append(layer);
  return layer;
}

/** Zooms the picture and keeps the middle of the screen where it is. */
function zoomTo(layer: HTMLElement, zoom: number): void {
  const { clientWidth, clientHeight } = layer;
  // The middle is noted as a share of the content before the zoom changes. At scroll 0, with
  // screen and content both 400 wide, it is 0.5; once the content is 800 wide, scrolling to 200
  // keeps it centred.
  const x = (layer.scrollLeft + clientWidth / 2) / layer.scrollWidth;
  const y = (layer.scrollTop + clientHeight / 2) / layer.scrollHeight;
  state.zoom = zoom;
  layer.style.setProperty('--zoom', String(zoom));
  layer.scrollLeft = x * layer.scrollWidth - clientWidth / 2;
  layer.scrollTop = y * layer.scrollHeight - clientHeight / 2;
}

function fingerDistance([first, second]: TouchList): number | null {
  if (!first || !second) return null;
  // At least 1, because the starting distance is later divided by.
  return Math.max(1, Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY));
}
