/** Reads a file that stands in a note itself, as a data address. */
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/workspace/translate';

export const VAULT_EMBED_MAX_BYTES = 104_857_600;
/** Four characters hold three bytes; a few line breaks may stand between them. */
const MOST_CHARS = Math.ceil(VAULT_EMBED_MAX_BYTES / 3) * 4 + 16;

export interface DataEmbed {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly contentType: string;
}

/** Throws, in words for people, what isn't whole. */
export function decodeDataEmbed(url: string): DataEmbed {
  const [head, contentType] = /^data:([a-z\d.+-]+\/[a-z\d.+-]+);base64,/i.exec(url) ?? [];
  const data = url.slice(head?.length);
  if (!contentType || data.length > MOST_CHARS || /[^a-z\d+/=\s]/i.test(data)) {
    throw new PersonFacingError(translateNow('vaultText.embedUnsafe'));
  }
  const bytes = bytesOfBase64(data);
  if (!bytes || bytes.length === 0 || bytes.length > VAULT_EMBED_MAX_BYTES) {
    throw new PersonFacingError(translateNow('vaultText.embedIncomplete'));
  }
  return { bytes, contentType: contentType.toLowerCase() };
}

function bytesOfBase64(data: string): Uint8Array<ArrayBuffer> | null {
  try {
    const decoded = atob(data);
    const bytes = new Uint8Array(decoded.length);
    for (let index = 0; index < decoded.length; index += 1) bytes[index] = decoded.charCodeAt(index);
    return bytes;
  } catch {
    return null;
  }
}
