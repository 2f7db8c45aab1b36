/** A picture that stands in the text itself: as what it is declared, and as what its bytes prove to be. */
import { isSvgBytes, mainMimeType, sniffImageMime } from '../images/image-kinds';

const MIB = 1024 * 1024;
/** Of one picture in an exported file. */
export const MAX_EMBEDDED_BYTES = 5 * MIB;
const MAX_DECODED_BYTES = 25 * MIB;

export const base64Chars = (bytes: number) => 4 * Math.ceil(bytes / 3) + 16;

export interface InlineImage {
  readonly type: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

/** Null for what is no picture, or too large for one. */
export function readInlineImage(url: string): InlineImage | null {
  const comma = url.indexOf(',');
  const [, declared = '', parameters = ''] = /^data:([^;,]*)(.*)$/is.exec(url.slice(0, comma)) ?? [];
  if (!/^image\//i.test(declared)) return null;
  const payload = url.slice(comma + 1);
  if (payload.length > base64Chars(MAX_DECODED_BYTES)) return null;
  const bytes = /;base64$/i.test(parameters.trim()) ? bytesOfBase64(payload) : bytesOfText(payload);
  if (!bytes || bytes.length > MAX_DECODED_BYTES) return null;
  const type = sniffImageMime(bytes) ?? (isSvgBytes(bytes) ? 'image/svg+xml' : null);
  return type && isImageType(mainMimeType(declared)) ? { type, bytes } : null;
}

const isImageType = (type: string) => /^image\/(?:png|jpe?g|gif|webp|bmp|avif|svg\+xml)$/.test(type);

function bytesOfBase64(payload: string): Uint8Array<ArrayBuffer> | null {
  try {
    const text = atob(payload.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16))));
    const bytes = new Uint8Array(text.length);
    for (let at = 0; at < text.length; at += 1) bytes[at] = text.charCodeAt(at);
    return bytes;
  } catch {
    return null;
  }
}

function bytesOfText(payload: string): Uint8Array<ArrayBuffer> | null {
  try {
    return new TextEncoder().encode(decodeURIComponent(payload));
  } catch {
    return null;
  }
}

/** Whether other programs show a picture of this type, so that it can go into a file as it is. */
export function isEmbeddable({ type, bytes }: InlineImage): boolean {
  return bytes.length <= MAX_EMBEDDED_BYTES && /^image\/(?:png|jpeg|gif|webp)$/.test(type);
}
