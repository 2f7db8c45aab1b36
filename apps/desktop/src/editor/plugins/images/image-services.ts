/**
 * What the pictures of an editor need of the screen around it: where new files are stored, who hears of failures, and who
 * shows a picture large or lets the person frame it.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { ImagePlacement } from '@/text/images/crop-geometry';
import type { ImageStorageTarget } from '@/text/images/embed-image-file';
import type { NoteNode } from '@/text/note-schema/note-types';
import { perView } from '../../document/per-view';

export type ImageDisplayResolver = (src: string) => string;

/** One picture of a note, an attached one too, as a gallery shows it. */
export interface GalleryItem {
  readonly id: string;
  /** The address to load, not the stored one. */
  readonly src: string;
  readonly alt: string;
  readonly title: string;
  readonly sourceKind: 'editor' | 'attachment';
  /** Of an attached file. */
  readonly mime?: string;
  readonly bytes?: number | null;
}

export interface NoteGallery {
  readonly items: readonly GalleryItem[];
  readonly index: number;
}

export interface GalleryRequest extends NoteGallery {
  /** Gets the focus back afterwards. */
  readonly opener: HTMLElement | null;
}

export interface ImageCropRequest {
  readonly view: EditorView;
  readonly pos: number;
  /** What lies there now. The note may change before the person has chosen. */
  readonly node: NoteNode<'image'>;
  /** The address to load, not the stored one. */
  readonly src: string;
  readonly placement: ImagePlacement;
  /** Width by height of the part that shows; null for the whole picture. */
  readonly aspect: number | null;
  readonly displayWidth: number;
  readonly opener: HTMLElement | null;
}

/** Opens the drawing at this position; any other picture there opens to be drawn on. */
export type DrawingOpener = (pos: number) => void;

/** The pictures are on screen before anybody can say where they are loaded from. */
function setAndShow({ set }: ReturnType<typeof perView<ImageDisplayResolver>>) {
  return (view: EditorView, resolver: ImageDisplayResolver | null): void => {
    set(view, resolver);
    for (const show of watchers.get(view) ?? []) show();
  };
}

// Null takes a service away again.
const storages = perView<ImageStorageTarget>();
const reporters = perView<(error: unknown) => void>();
const displayResolvers = perView<ImageDisplayResolver>();
const galleryOpeners = perView<(request: GalleryRequest) => void>();
const cropOpeners = perView<(request: ImageCropRequest) => void>();
const drawingOpeners = perView<DrawingOpener>();
const vaultResolvers = perView<ImageDisplayResolver>();
const watchers = perView<Set<() => void>>();

export const setImageStorage = storages.set;
export const imageStorageOf = storages.get;
export const setImageErrorReporter = reporters.set;
export const setImageDisplayResolver = setAndShow(displayResolvers);
export const setImageGalleryOpener = galleryOpeners.set;
export const galleryOpenerOf = galleryOpeners.get;
export const setImageCropOpener = cropOpeners.set;
export const cropOpenerOf = cropOpeners.get;
export const setDrawingOpener = drawingOpeners.set;
export const drawingOpenerOf = drawingOpeners.get;
/** For notes in a folder of the person's own, whose pictures lie beside them. */
export const setVaultImageResolver = setAndShow(vaultResolvers);

/** Calls `show` whenever the pictures come from other addresses than before. Gives what ends it. */
export function watchImageAddresses(view: EditorView, show: () => void): () => void {
  const all = watchers.get(view) ?? new Set();
  watchers.set(view, all.add(show));
  return () => void all.delete(show);
}

export function reportImageError(view: EditorView, error: unknown): void {
  reporters.get(view)?.(error);
}

const asStored: ImageDisplayResolver = (src) => src;
let defaultDisplayResolver = asStored;

/** For editors without a resolver of their own; null shows every picture from its stored address. */
export function setDefaultImageDisplayResolver(resolve: ImageDisplayResolver | null): void {
  defaultDisplayResolver = resolve ?? asStored;
}

/** The address from which the page loads a picture. The note keeps the one that it had. */
export function resolveImageDisplaySrc(view: EditorView, src: string): string {
  const shown = displayResolvers.get(view) ?? defaultDisplayResolver;
  return shown(resolveVaultAddress(view, src));
}

/** The address of any file of the note, whose vault it may lie in. */
export function resolveVaultAddress(view: EditorView, address: string): string {
  return vaultResolvers.get(view)?.(address) ?? address;
}
