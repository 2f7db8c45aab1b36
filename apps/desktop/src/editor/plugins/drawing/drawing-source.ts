/** Reads the bytes of a picture that a note shows, to draw on it, and tells pictures and scenes apart by their digests. */
import { isVaultId, vaultRelFromId, vaultVaultIdFromId } from '@host-shared/vault-ids';
import { drawingError } from '@/text/images/drawing-error';
import { loadImageElement } from '@/text/images/load-image-source';
import { decodeDataEmbed } from '@/workspace/vault/data-embed';
import { createVaultImageResolver } from '@/workspace/vault/image-resolver';
import { resolveImageDisplaySrc } from '../images/image-services';
import type { DrawingContext } from './drawing-context';

export { sha256Hex as drawingDigest } from '@quenvarlis/api-client';

export const MAX_DRAWING_BYTES = 32 * 1024 * 1024;

/** A drawing is a PNG; any of these can be drawn on. */
export const ANNOTATED_TYPES: ReadonlySet<string> = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif']);

const DRAWING_TYPES: ReadonlySet<string> = new Set(['image/png']);

type Bytes = Uint8Array<ArrayBuffer>;

/** The source is the picture's address in the note. */
export async function fetchDrawingSource(
  { documentId, view }: Pick<DrawingContext, 'documentId' | 'view'>,
  source: string,
  signal?: AbortSignal,
  types = DRAWING_TYPES,
): Promise<Bytes> {
  if (isVaultId(documentId)) return readFromVault(documentId, source, types);
  const address = resolveImageDisplaySrc(view, source);
  // The content policy of the phone's page lets nothing fetch these two.
  if (/^data:/i.test(address)) return bytesOfDataUrl(address);
  if (/^blob:/i.test(address) && types.has('image/jpeg')) return redrawn(address);
  // Not from the browser's cache: a drawing that is stored once more may get the same address.
  const response = await fetch(address, { cache: 'reload', ...(signal && { signal }) });
  if (!response.ok) throw drawingError('missingFile');
  return new Uint8Array(await response.arrayBuffer());
}

async function readFromVault(documentId: string, source: string, types: ReadonlySet<string>): Promise<Bytes> {
  const vaultId = vaultVaultIdFromId(documentId);
  const read = createVaultImageResolver({
    ...(vaultId !== null && { vaultId }),
    notePath: vaultRelFromId(documentId),
    allowedTypes: [...types],
    maxBytes: MAX_DRAWING_BYTES,
  });
  const image = await read(source);
  if (!image) throw drawingError('missingFile');
  return new Uint8Array(image.bytes);
}

function bytesOfDataUrl(address: string): Bytes {
  try {
    return decodeDataEmbed(address).bytes;
  } catch {
    throw drawingError('imageUnreadable');
  }
}

/** The picture as a new PNG. A drawing would lose its strokes this way. */
async function redrawn(address: string): Promise<Bytes> {
  const { source, width, height } = await loadImageElement(address).catch(() => {
    throw drawingError('imageUnreadable');
  });
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.drawImage(source, 0, 0);
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}
