/** Loads a picture so that it can be drawn and its pixels be read, wherever it lies. */
import { readRemoteImage } from './read-remote-image';

export interface DrawableImage {
  readonly source: ImageBitmap | HTMLImageElement;
  readonly width: number;
  readonly height: number;
}

export interface LoadedImageSource extends DrawableImage {
  /** The address under which the result is to be stored. */
  readonly persistedSrc: string;
  /** Gives back the memory; the picture can't be drawn any more. */
  readonly revoke: () => void;
}

/** Photos of a good camera; the usual cap is for pictures that nobody asked for. */
const MOST_BYTES = 64 * 1024 * 1024;

export async function loadImageSource(src: string): Promise<LoadedImageSource> {
  if (/^https?:/i.test(src)) return loadRemoteImageForCrop(src);
  if (!/^(?:data:image\/|blob:)/i.test(src)) return loadThroughBytes(src);
  return { ...(await loadImageElement(src)), persistedSrc: src, revoke: () => {} };
}

export async function loadRemoteImageForCrop(url: string): Promise<LoadedImageSource> {
  const address = url.trim();
  if (!/^https?:\/\//i.test(address)) throw new Error('invalid-url');
  return loadThroughBytes(address);
}

async function loadThroughBytes(src: string): Promise<LoadedImageSource> {
  const read = await readRemoteImage(src, { maxBytes: MOST_BYTES });
  if (!read) throw new Error('load-failed');
  const url = URL.createObjectURL(new Blob([read.bytes], { type: read.mimeType ?? 'image/jpeg' }));
  try {
    const image = await decodeImageUrl(url);
    const revoke = () => {
      URL.revokeObjectURL(url);
      if (image.source instanceof ImageBitmap) image.source.close();
    };
    return { ...image, persistedSrc: src, revoke };
  } catch (failure) {
    URL.revokeObjectURL(url);
    throw failure;
  }
}

/** Loads a picture, turned as its file says it was taken. */
export async function decodeImageUrl(url: string): Promise<DrawableImage> {
  try {
    const source = await createImageBitmap(await (await fetch(url)).blob(), { imageOrientation: 'from-image' });
    return { source, width: source.width, height: source.height };
  } catch {
    // The platform has no bitmaps, or none of this kind: an SVG, for one.
    return loadImageElement(url);
  }
}

export async function loadImageElement(url: string): Promise<DrawableImage> {
  const source = new Image();
  source.src = url;
  await source.decode().catch(() => {
    throw new Error('image decode failed');
  });
  return { source, width: source.naturalWidth || source.width, height: source.naturalHeight || source.height };
}
