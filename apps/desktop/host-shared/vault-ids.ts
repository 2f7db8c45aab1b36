/**
 * Ids of the files and folders in a vault, which is a folder of notes on the person's computer. They are built from the place of
 * the file, so that vault notes stand in the same lists and links as those of the cloud. A file of the active vault is named by
 * its path alone, any other with its vault: "vault:garden/plan.md", "vault:@vlt_1:garden/plan.md".
 */

const VAULT_ID_PREFIX = 'vault:';
const VAULT_FOLDER_PREFIX = 'vaultdir:';

/** Stands for the root of the cloud's notes, which is no stored folder. */
export const NATIVE_ROOT_FOLDER_ID = '__quenvar__';

/** The root of the active vault. */
export const VAULT_ROOT_FOLDER_ID = VAULT_FOLDER_PREFIX;

// Notes

export function isVaultId(id: unknown): id is string {
  return typeof id === 'string' && id.startsWith(VAULT_ID_PREFIX);
}

/** Paths are relative to the vault, with "/" between folders. */
export function vaultIdFromRel(path: string, vaultId?: string): string {
  return VAULT_ID_PREFIX + qualified(path, vaultId);
}

export function vaultRelFromId(id: string): string {
  return placeOf(id, VAULT_ID_PREFIX).path;
}

/** Null for the active vault. */
export function vaultVaultIdFromId(id: string): string | null {
  return placeOf(id, VAULT_ID_PREFIX).vaultId;
}

// Folders

export function isVaultFolderId(id: unknown): id is string {
  return typeof id === 'string' && id.startsWith(VAULT_FOLDER_PREFIX);
}

export function vaultFolderId(dir: string, vaultId?: string): string {
  return VAULT_FOLDER_PREFIX + qualified(dir, vaultId);
}

export function parseVaultFolderId(id: string): { vaultId: string | null; dir: string } {
  const { vaultId, path } = placeOf(id, VAULT_FOLDER_PREFIX);
  return { vaultId, dir: path };
}

export function vaultDirFromFolderId(id: string): string {
  return parseVaultFolderId(id).dir;
}

export function isVaultRootFolderId(id: unknown): boolean {
  return isVaultFolderId(id) && vaultDirFromFolderId(id) === '';
}

export function isNativeRootId(id: unknown): boolean {
  return id === NATIVE_ROOT_FOLDER_ID;
}

/** The folder of a new note, for the button that makes it; undefined for the root of the cloud's notes. */
export function folderIdForNewNote(id: string | null | undefined): string | undefined {
  return id && !isNativeRootId(id) ? id : undefined;
}

interface NamedFolder {
  readonly id: string;
  readonly name: string;
}

/** The name of the open folder, as the list of notes shows it; null where it has none of its own. */
export function resolveActiveFolderName(
  id: string | null | undefined,
  folders: readonly NamedFolder[],
  vaultPath?: string | null,
): string | null {
  if (!id || isNativeRootId(id)) return null;
  const folder = folders.find((one) => one.id === id);
  if (folder) return folder.name;
  if (!isVaultFolderId(id)) return null;
  const dir = vaultDirFromFolderId(id);
  return lastSegment(dir) ?? (dir === '' ? lastSegment(vaultPath ?? '') : null);
}

/** In the shape of a cloud folder's row. */
export interface VaultFolderRow extends NamedFolder {
  readonly user_id: 'vault';
  readonly parent_id: string | null;
  readonly created_at: string;
  readonly updated_at: string;
}

/** The folders that the files of a vault lie in, with all folders above them. The vault's root stands first. */
export function vaultFolders(
  files: readonly { readonly dir: string }[],
  rootName: string,
  vaultId?: string,
  emptyDirs: readonly string[] = [],
): VaultFolderRow[] {
  const dirs = new Set([...files.map(({ dir }) => dir), ...emptyDirs].flatMap(withParents));
  const row = (dir: string, name: string, parent: string | null): VaultFolderRow => ({
    id: vaultFolderId(dir, vaultId),
    user_id: 'vault',
    name,
    parent_id: parent === null ? null : vaultFolderId(parent, vaultId),
    created_at: NO_TIME,
    updated_at: NO_TIME,
  });
  const below = [...dirs].toSorted().map((dir) => {
    const slash = dir.lastIndexOf('/');
    return row(dir, dir.slice(slash + 1), dir.slice(0, Math.max(0, slash)));
  });
  return [row('', rootName, null), ...below];
}

const NO_TIME = new Date(0).toISOString();

/** "a/b" gives "a" and "a/b". */
function withParents(dir: string): string[] {
  const names = dir.split('/').filter((name) => name !== '');
  return names.map((_, index) => names.slice(0, index + 1).join('/'));
}

function lastSegment(path: string): string | null {
  return path.split(/[/\\]/).findLast((name) => name !== '') ?? null;
}

// The part after the prefix

function qualified(path: string, vaultId: string | undefined): string {
  return vaultId ? `@${encodeURIComponent(vaultId)}:${path}` : path;
}

/** Parts an id into vault and path. A wrong vault belongs to the path: file names may begin with "@". */
function placeOf(id: string, prefix: string): { vaultId: string | null; path: string } {
  const rest = id.slice(prefix.length);
  const [whole = '', encoded = ''] = /^@([^@/:]+):/.exec(rest) ?? [];
  const vaultId = decoded(encoded);
  return vaultId ? { vaultId, path: rest.slice(whole.length) } : { vaultId: null, path: rest };
}

function decoded(encoded: string): string | null {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return null;
  }
}
