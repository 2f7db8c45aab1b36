/**
 * Reads the bytes behind the address of a picture, as long as they are few and come soon. The page itself asks no site of the
 * web for them: only the desktop host does.
 */
import { bytesFrom, fieldsOf, textOrNull } from '@/domain/unknown-value';
import { raceAbort, throwIfAborted } from '@/foundation/failures/abort';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { mainMimeType } from './image-kinds';

export const MAX_RENDERER_REMOTE_IMAGE_BYTES = 5_242_880;
export const DEFAULT_REMOTE_IMAGE_TIMEOUT_MS = 12_000;

export interface RemoteImage {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mimeType: string | null;
}

interface ReadOptions {
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
  readonly maxBytes?: number;
  /** The host gives any file then, not only pictures. */
  readonly asFile?: boolean;
}

/** Null for what can't be read. Throws only when the caller's signal aborts. */
export async function readRemoteImage(
  src: string,
  {
    signal,
    timeoutMs = DEFAULT_REMOTE_IMAGE_TIMEOUT_MS,
    maxBytes = MAX_RENDERER_REMOTE_IMAGE_BYTES,
    asFile = false,
  }: ReadOptions = {},
): Promise<RemoteImage | null> {
  throwIfAborted(signal);
  const timeout = AbortSignal.timeout(Math.max(1, timeoutMs));
  const stop = signal ? AbortSignal.any([signal, timeout]) : timeout;
  const cap = Math.max(1, maxBytes);
  try {
    return await raceAbort(isOnTheWeb(src) ? askHost(src, cap, asFile) : fetchImage(src, cap, stop), stop);
  } catch {
    throwIfAborted(signal);
    return null;
  }
}

/** Whether a picture is on the web, also with the page's own scheme: "//site/picture.png". */
function isOnTheWeb(src: string): boolean {
  return /^\s*(?:https?:|[\\/]{2})/i.test(src);
}

async function askHost(src: string, maxBytes: number, asFile: boolean): Promise<RemoteImage | null> {
  const media = getDesktopBridge()?.media;
  const answer =
    asFile && media?.readRemoteFile ? media.readRemoteFile(src, { maxBytes }) : media?.readRemoteImage?.(src);
  const { bytes, mimeType } = fieldsOf(await answer);
  const read = bytesFrom(bytes);
  return read && { bytes: read, mimeType: textOrNull(mimeType) };
}

async function fetchImage(src: string, cap: number, signal: AbortSignal): Promise<RemoteImage | null> {
  const response = await fetch(src, { signal });
  const bytes = response.ok ? await readCappedBody(response, cap) : null;
  return bytes && { bytes, mimeType: mainMimeType(response.headers.get('Content-Type') ?? '') || null };
}

/** Null for a body that is empty or longer than the cap; of a longer one no more is read than shows it. */
export async function readCappedBody(response: Response, cap: number): Promise<Uint8Array<ArrayBuffer> | null> {
  if (!response.body) return null;
  if (Number(response.headers.get('Content-Length')) > cap) {
    await response.body.cancel();
    return null;
  }
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  // Leaving the loop cancels the rest.
  for await (const piece of response.body) {
    size += piece.length;
    if (size > cap) return null;
    pieces.push(piece);
  }
  return size === 0 ? null : new Uint8Array(await new Blob(pieces).arrayBuffer());
}
