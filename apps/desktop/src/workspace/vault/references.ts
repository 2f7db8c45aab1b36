/**
 * What a link or an image of a vault note points at: the files of the vault that it can mean. No reference leads out of
 * the vault, however it is written; the host's system may read a backslash as a slash and knows drives.
 */
import type { UrlReference } from '@/text/note-text/url-refs';

export const VAULT_ATTACHMENT_SCHEME = 'qv-vault://';

export interface VaultReference {
  readonly pathname: string;
  /** The query and the fragment as written. */
  readonly suffix: string;
  /** Whether the path begins at the vault's root, and not at the note. */
  readonly vaultRooted: boolean;
}

/** Null for an address that names no file of the vault. */
export function parseVaultReference(url: string): VaultReference | null {
  const vaultRooted = url.toLowerCase().startsWith(VAULT_ATTACHMENT_SCHEME);
  const path = vaultRooted ? url.slice(VAULT_ATTACHMENT_SCHEME.length) : url;
  if (!vaultRooted && /^(?:#|\/\/|[a-z][a-z\d+.-]*:)/i.test(path)) return null;
  const [written = ''] = path.split(/[?#]/, 1);
  const pathname = written === '' || written.startsWith('/') ? null : decodedPath(written);
  return pathname === null ? null : { pathname, suffix: path.slice(written.length), vaultRooted };
}

/** Null for a malformed escape, and for a path that names a drive or holds what no path can. */
export function decodedPath(written: string): string | null {
  try {
    const path = decodeURIComponent(written);
    return isForeign(path) ? null : path;
  } catch {
    return null;
  }
}

function isForeign(path: string): boolean {
  return path.includes('\0') || /^[a-z]:/i.test(path);
}

/** The path from the vault's root, without detours; null when it leads out of the vault. */
export function normalizeVaultPath(path: string): string | null {
  const segments: string[] = [];
  for (const segment of path.split(/[/\\]/)) {
    if (segment === '' || segment === '.') continue;
    if (segment !== '..') segments.push(segment);
    else if (segments.pop() === undefined) return null;
  }
  const normalized = segments.join('/');
  return isForeign(normalized) ? null : normalized;
}

/** The files that a reference can mean, the likelier first: people write paths from the note and from the vault's root. */
export function vaultPathCandidates(notePath: string, { pathname, vaultRooted }: VaultReference): string[] {
  const folder = notePath.replace(/(?<![^/\\])[^/\\]*$/, '');
  const [fromRoot, fromNote] = [normalizeVaultPath(pathname), normalizeVaultPath(folder + pathname)];
  const candidates = vaultRooted ? [fromRoot, fromNote] : [fromNote, fromRoot];
  return [...new Set(candidates.filter((path) => path !== null && path !== ''))] as string[];
}

export function vaultPathCandidatesForUrl(notePath: string, url: string): string[] {
  const reference = parseVaultReference(url);
  return reference ? vaultPathCandidates(notePath, reference) : [];
}

/** Whether it belongs to the note: an image or another file, and not a link to a further note. */
export function isVaultAttachmentRef({ kind }: Pick<UrlReference, 'kind'>, { pathname }: VaultReference): boolean {
  if (/\.md$/i.test(pathname)) return false;
  return kind === 'image' || /^(?:\.\/)?attachments\/|\.[a-z\d]{1,12}$/i.test(pathname);
}

/** Whether an icon or a cover is no file at all: a color, an emoji, the name of an icon, or an address elsewhere. */
export function isNonPathSource(source: string): boolean {
  if (/^(?:data:|https?:|blob:|(?:linear|radial|conic)-gradient\()/i.test(source)) return true;
  return !/\/|^\.{0,2}\\|\.[a-z\d]{2,12}(?:[?#][^]*)?$/i.test(source);
}
