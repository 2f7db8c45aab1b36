/** Tells which files are pictures: by their first bytes, by their type, or by their name. */
import { hasSignature } from '@/domain/file-signature';

const INLINE_TYPES: ReadonlySet<string> = new Set([
  'image/png',
  'image/jpeg',
  'image/webp',
  'image/gif',
  'image/bmp',
  'image/avif',
]);

/** Whether a browser shows pictures of this MIME type, whatever parameters stand behind it. */
export function isInlineImageMime(mime: string | null | undefined): boolean {
  return INLINE_TYPES.has(mainMimeType(mime ?? ''));
}

/** The type without its parameters, as in "text/html; charset=utf-8". */
export function mainMimeType(mime: string): string {
  return (mime.split(';', 1)[0] ?? '').trim().toLowerCase();
}

type NamedFile = Pick<File, 'name' | 'type'>;

export function isImageFile({ name, type }: NamedFile): boolean {
  return /^image\//i.test(type) || /\.(?:png|jpe?g|gif|webp|bmp|avif|svg)$/i.test(name);
}

/** The pictures of a paste or a drop. Some programs give a copied one only as an item. */
export function imageFilesFromTransfer(data: DataTransfer | null): File[] {
  const files = Array.from(data?.files ?? []).filter(isImageFile);
  if (files.length > 0) return files;
  return Array.from(data?.items ?? []).flatMap((item) => {
    const file = item.kind === 'file' && /^(?:image\/|$)/i.test(item.type) ? item.getAsFile() : null;
    return file && isImageFile(file) ? [file] : [];
  });
}

/** The name of a picture by its file, without the ending. */
export function imageBaseName(fileName: string): string {
  return fileName.replace(/\.[^./\\]*$/, '').trim() || 'image';
}

/** The type that the first bytes of a file speak of; null for what is no picture, and for an SVG, which is a text. */
export function sniffImageMime(bytes: Uint8Array): string | null {
  if (bytes.length < 12) return null;
  const begins = (signature: string, at?: number) => hasSignature(bytes, signature, at);
  if (begins('\x89PNG\r\n\x1a\n')) return 'image/png';
  if (begins('\xff\xd8\xff')) return 'image/jpeg';
  if (begins('GIF87a') || begins('GIF89a')) return 'image/gif';
  if (begins('RIFF') && begins('WEBP', 8)) return 'image/webp';
  if (begins('BM')) return 'image/bmp';
  if (begins('ftypavif', 4) || begins('ftypavis', 4)) return 'image/avif';
  return null;
}

/** A comment ends at its first mark, or this would try each further one for each comment before it. */
const SVG_START =
  /^\s*(?:<\?xml(?:(?!\?>)[^])*\?>\s*)?(?:(?:<!--(?:(?!-->)[^])*-->|<!doctype(?:[^[\]>]|\[[^\]]*\])*>)\s*)*<svg[\s/>]/i;

/** Whether a text is an SVG picture, whatever stands before its root. */
export function isSvgBytes(bytes: Uint8Array): boolean {
  return SVG_START.test(new TextDecoder().decode(bytes.subarray(0, 2048)));
}
