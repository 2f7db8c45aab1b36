/** Stores the picture files of a note, and answers the address under which the note shows each. */
import { StorageLimitError } from '@/foundation/cloud/backend/storage-limit-error';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { sniffImageMime } from './image-kinds';

/** `local` keeps a picture in the text of the note itself. */
export type ImageStorageTarget =
  | { readonly kind: 'local' }
  /** Answers no address when the cloud gave none. */
  | { readonly kind: 'upload'; readonly upload: (file: File) => Promise<string | null> }
  /** Answers the link under which the file lies beside the note. */
  | { readonly kind: 'vault'; readonly save: (file: File) => Promise<string> };

const KIB = 1024;
const MIB = KIB * KIB;
const LOCAL_MAX_BYTES = 8 * MIB;
const OFFLINE_MAX_BYTES = 600 * KIB;

interface EmbedOptions {
  /** Keeps a small picture in the note when the cloud can't be reached. */
  readonly inlineFallback?: boolean;
}

export async function embedImageFile(
  given: File,
  target: ImageStorageTarget,
  { inlineFallback = true }: EmbedOptions = {},
): Promise<string> {
  const file = await withImageType(given);
  if (target.kind === 'vault') return target.save(file);
  if (target.kind === 'local') {
    if (file.size > LOCAL_MAX_BYTES) throw tooLarge('editor.image.tooLarge', file, LOCAL_MAX_BYTES / MIB);
    return dataUrlOf(file);
  }
  try {
    const url = await target.upload(file);
    if (url) return url;
    throw new Error('Image upload returned no URL');
  } catch (failure) {
    if (!inlineFallback || failure instanceof StorageLimitError) throw failure;
    if (file.size > OFFLINE_MAX_BYTES) {
      throw tooLarge('editor.image.tooLargeOffline', file, OFFLINE_MAX_BYTES / KIB, failure);
    }
    return dataUrlOf(file);
  }
}

/** A system that doesn't know the ending of a name gives no type, and a browser may refuse to show such a file. */
async function withImageType(file: File): Promise<File> {
  if (file.type !== '') return file;
  const type = sniffImageMime(new Uint8Array(await file.slice(0, 16).arrayBuffer()));
  return type === null ? file : new File([file], file.name, { type });
}

function tooLarge(key: TextKey, { size }: File, max: number, cause?: unknown): PersonFacingError {
  return new PersonFacingError(translateNow(key, { size: Math.round(size / KIB), max }), 'INVALID_FILE', { cause });
}

export function dataUrlOf(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', ({ target }) => {
      if (typeof target?.result === 'string') resolve(target.result);
      else reject(new Error('Unexpected image read result'));
    });
    reader.addEventListener('error', () => reject(reader.error ?? new Error('Failed to read image')));
    reader.readAsDataURL(file);
  });
}
