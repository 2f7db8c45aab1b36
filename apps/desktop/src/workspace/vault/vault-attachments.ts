/** The files that a vault keeps for its notes. */
import { parseImageUrlFragment } from '@/text/images/image-url-fragment';
import { decodedPath, normalizeVaultPath, VAULT_ATTACHMENT_SCHEME } from './references';

/** The file behind an image's address, as a path from the vault's root; null when it is none of the vault's. */
export function vaultAttachmentPath(source: string): string | null {
  const { src } = parseImageUrlFragment(source);
  const isVaultUrl = src.startsWith(VAULT_ATTACHMENT_SCHEME);
  if (!isVaultUrl && /^(?:\/\/|[a-z][a-z\d+.-]*:)/i.test(src)) return null;
  const written = isVaultUrl ? src.slice(VAULT_ATTACHMENT_SCHEME.length).replace(/\?.*$/s, '') : src;
  const path = decodedPath(written);
  return path === null ? null : normalizeVaultPath(path) || null;
}
