/** Reads the images that a vault note shows, through the desktop host. One that can't be read gives null. */
import { bytesFrom, fieldsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { type DesktopBridge, getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { mainMimeType } from '@/text/images/image-kinds';
import { vaultPathCandidatesForUrl } from './references';
import { vaultAttachmentPath } from './vault-attachments';

/**
 * `createVaultImageResolver` gives this for the first candidate path that yields bytes, provided
 * the file's type is allowed.
 */
export interface VaultImage {
  readonly bytes: Uint8Array;
  readonly ext: 'png' | 'webp' | 'jpg';
  readonly contentType: string;
}

interface ResolverOptions {
  readonly vaultId?: string;
  /** Without it, references count from the vault's root. */
  readonly notePath?: string;
  readonly allowedTypes?: readonly string[];
  readonly maxBytes?: number;
}

const USUAL_TYPES = ['image/png', 'image/jpeg', 'image/webp'];

export function createVaultImageResolver({
  vaultId,
  notePath,
  allowedTypes = USUAL_TYPES,
  maxBytes,
}: ResolverOptions): (reference: string) => Promise<VaultImage | null> {
  return async (reference) => {
    const vault = getDesktopBridge()?.vault;
    // Candidates are tried in order, and the first with bytes decides: if its type isn't allowed,
    // the result is null and later paths aren't read.
    for (const path of notePath ? vaultPathCandidatesForUrl(notePath, reference) : pathFromRoot(reference)) {
      const file = await readFile(vault, path, vaultId, maxBytes);
      const bytes = bytesFrom(file['bytes']);
      if (!bytes) continue;
      const contentType = mainMimeType(trimmedText(file['contentType']));
      // Any allowed type besides PNG and WebP gets `jpg`, so `contentType` is the more exact of
      // the two.
      const ext = contentType === 'image/png' ? 'png' : contentType === 'image/webp' ? 'webp' : 'jpg';
      return allowedTypes.includes(contentType) ? { bytes, ext, contentType } : null;
    }
    return null;
  };
}

function pathFromRoot(reference: string): string[] {
  // Cuts at the first `?` or `#`: `img/a.png?w=2#top` becomes `img/a.png`. A leading slash or
  // backslash then yields no path at all.
  const [written = ''] = reference.trim().split(/[?#]/, 1);
  const path = /^[/\\]/.test(written) ? null : vaultAttachmentPath(written);
  return path === null ? [] : [path];
}

async function readFile(
  vault: DesktopBridge['vault'],
  path: string,
  vaultId: string | undefined,
  maxBytes: number | undefined,
): Promise<UnknownRecord> {
  try {
    // Holds the bounded method itself, not a boolean. A limit of 0 still counts as one, since the
    // comparison is with undefined.
    const isBounded = maxBytes !== undefined && vault?.readAttachmentBytes;
    return fieldsOf(await (isBounded ? isBounded(path, vaultId, maxBytes) : vault?.readBytes?.(path, vaultId)));
  } catch {
    // An empty record has no bytes, so one failed read lets the loop go on to the next candidate.
    return {};
  }
}
