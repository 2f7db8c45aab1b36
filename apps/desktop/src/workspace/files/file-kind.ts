/**
 * Sorts files that come into a note or are to be transcribed. Names and types can mislead, so the first bytes of a file
 * have the last word where there is time to read them.
 */
import { DOCUMENT_MIME_BY_EXTENSION } from '@host-shared/document-formats';
import { hasSignature } from '@/domain/file-signature';
import { ARCHIVE_FILE_PATTERN, isAudioOrVideoFile } from '@/domain/media-kinds';
import { isImageFile, isInlineImageMime, sniffImageMime } from '@/text/images/image-kinds';

export type IncomingFileKind = 'media' | 'image' | 'archive' | 'document' | 'unknown';

type NamedFile = Pick<File, 'name' | 'type'>;

const SIGNATURE_BYTES = 16;
const known = new WeakMap<File, IncomingFileKind>();

/** Reads the first bytes of a file once. */
export async function detectIncomingFileKind(file: File): Promise<IncomingFileKind> {
  const kind = known.get(file) ?? (await kindOfContent(file));
  known.set(file, kind);
  return kind;
}

/** The kind of a file without waiting: by its name and type, or by its bytes if they were read before. */
export function incomingFileKindSync(file: File): IncomingFileKind {
  return known.get(file) ?? incomingFileKindFromName(file);
}

async function kindOfContent(file: File): Promise<IncomingFileKind> {
  const named = incomingFileKindFromName(file);
  const buffer = await file
    .slice(0, SIGNATURE_BYTES)
    .arrayBuffer()
    .catch(() => null);
  if (!buffer) return named;
  const isUnreadablePicture = named === 'image' && !isSvg(file);
  return refineFileKindByBytes(new Uint8Array(buffer), named) ?? (isUnreadablePicture ? 'unknown' : named);
}

const ARCHIVE_TYPE =
  /^application\/(?:x-)?(?:zip(?:-compressed)?|7z-compressed|(?:vnd\.)?rar|rar-compressed|g?tar|gzip)$/i;

export function incomingFileKindFromName({ name, type }: NamedFile): IncomingFileKind {
  if (isAudioOrVideoFile({ name, type })) return 'media';
  if (isImageFile({ name, type: '' }) || isInlineImageMime(type) || isSvg({ name, type })) return 'image';
  if (ARCHIVE_FILE_PATTERN.test(name) || ARCHIVE_TYPE.test(type)) return 'archive';
  const extension = /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
  const isDocument = DOCUMENT_MIME_BY_EXTENSION.has(extension) || /^(?:application\/pdf$|text\/)/i.test(type);
  return isDocument ? 'document' : 'unknown';
}

function isSvg({ name, type }: NamedFile): boolean {
  return /\.svg$/i.test(name) || /^image\/svg\+xml/i.test(type);
}

/** Null when the bytes don't tell. Those of a text can begin like a sound or an archive, so a document keeps its kind. */
export function refineFileKindByBytes(bytes: Uint8Array, named: IncomingFileKind): IncomingFileKind | null {
  const begins = (...signatures: readonly string[]) => signatures.some((signature) => hasSignature(bytes, signature));
  if (bytes.length < 4) return null;
  if (begins('%PDF-', '{\\rtf')) return 'document';
  if (begins('\xef\xbb\xbf', '\xff\xfe', '\xfe\xff')) return null;
  const mayBeBitmap = named === 'image' || named === 'unknown';
  const image = sniffImageMime(bytes);
  if (image !== null && (image !== 'image/bmp' || mayBeBitmap)) return 'image';
  if (isSoundOrFilm(bytes)) return 'media';
  if (hasSignature(bytes, 'ftyp', 4)) return isStillImage(bytes) ? null : 'media';
  if (begins('PK\x03\x04')) return kindOfZip(named);
  if (begins('7z\xbc\xaf', 'Rar!', '\x1f\x8b', '\xfd7zX')) return 'archive';
  if (named === 'document') return null;
  if (begins('BZh') && /[1-9]/.test(String.fromCharCode(bytes[3] ?? 0))) return 'archive';
  const isAudioFrame = bytes[0] === 0xff && (bytes[1] ?? 0) >= 0xe0;
  return begins('FLV') || isAudioFrame ? 'media' : null;
}

function isSoundOrFilm(bytes: Uint8Array): boolean {
  if (hasSignature(bytes, 'RIFF')) return hasSignature(bytes, 'WAVE', 8) || hasSignature(bytes, 'AVI ', 8);
  const signatures = [
    'OggS\0',
    'fLaC',
    'ID3\x02\0',
    'ID3\x03\0',
    'ID3\x04\0',
    '\x1a\x45\xdf\xa3',
    '\x30\x26\xb2\x75',
    '\0\0\x01\xba',
  ];
  return signatures.some((signature) => hasSignature(bytes, signature));
}

/** Photos of phones lie in the same container as films. */
function isStillImage(bytes: Uint8Array): boolean {
  return ['hei', 'hev', 'mif', 'msf'].some((brand) => hasSignature(bytes, brand, 8));
}

/** The kind of a file that is an archive inside: many documents are, but no sound and no film. */
function kindOfZip(named: IncomingFileKind): IncomingFileKind | null {
  if (named === 'document' || named === 'archive') return named;
  return named === 'media' ? 'unknown' : null;
}
