/** A text file that is too large for a note. The note holds a tile that names it, and the file is kept beside the note. */
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { openingTag } from '@/text/note-text/html-code';
import { type TextParams, translateNow } from '@/workspace/translate';
import type { TextEncoding } from './detect-encoding';

export const TXT_MAX_BYTES = 8_388_608;
/** Of the text of a note, in UTF-8. */
export const TXT_NOTE_MAX_BYTES = 1_000_000;

export const TXT_ARTIFACT_SCHEME = 'quenvarlis-txt://';

export interface TxtArtifact {
  readonly id: string;
  readonly filename: string;
  readonly mime: string;
  /** As they came. */
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly encoding: TextEncoding;
  readonly createdAt: string;
  readonly storageId: string | null;
  /** In the cloud, or of this scheme when this device alone has the file. */
  readonly url: string;
}

type TxtImportCode = 'TXT_INVALID' | 'TXT_EMPTY' | 'TXT_TOO_LARGE' | 'TXT_NOT_DURABLE' | 'TXT_NOTE_TOO_LARGE';

export class TxtImportError extends PersonFacingError {
  override readonly name = 'TxtImportError';

  constructor(
    override readonly code: TxtImportCode,
    key: TextKey,
    params?: TextParams,
  ) {
    super(translateNow(key, params), code);
  }
}

export function isHttpUrl(value: unknown): value is string {
  return typeof value === 'string' && /^\s*https?:\/\//i.test(value);
}

export function vaultTextAssetUrl(id: string): string {
  return TXT_ARTIFACT_SCHEME + id;
}

export function parseVaultTextAssetUrl(url: string): string | null {
  return url.startsWith(TXT_ARTIFACT_SCHEME) ? url.slice(TXT_ARTIFACT_SCHEME.length).trim() || null : null;
}

/** The tile, as notes store it. */
export function txtAttachmentHtml({ id, filename, mime, bytes, storageId, url }: TxtArtifact): string {
  const attributes = {
    class: 'qv-attachment',
    'data-quenvarlis-block': 'attachment',
    'data-name': filename,
    'data-size': String(bytes.length),
    'data-mime': mime,
    'data-source': 'upload',
    'data-url': url,
    'data-storage-id': storageId ?? '',
    'data-artifact-id': id,
  };
  return `${openingTag('div', attributes)}</div>`;
}

export function appendAttachmentHtml(noteText: string, attachmentHtml: string): string {
  return [noteText.trimEnd(), attachmentHtml].filter((part) => part !== '').join('\n\n');
}
