/**
 * The vaults that a person registered: folders of Markdown notes on their disk. The active vault is the first mounted
 * one, so the order of the list matters. Every change takes a list and gives a new one.
 */
import { randomHexId } from '@/domain/random-id';
import { type UnknownRecord, fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { desktopBridgeAtLoad } from '@/foundation/host/desktop-bridge';

export interface VaultSource {
  /** "vlt_" and 32 hex digits; the folder itself carries the same id in a marker. */
  readonly vaultId: string;
  readonly path: string;
  readonly name: string;
  /** An unmounted vault stays registered and isn't used. */
  readonly mounted: boolean;
  /** Together they name the folder on its disk, also after it was renamed. */
  readonly device?: number | null;
  readonly inode?: number | null;
}

export type VaultIdentity = Partial<Pick<VaultSource, 'vaultId' | 'device' | 'inode'>>;

type Sources = readonly VaultSource[];

export function activeVaultIdOf(sources: Sources): string | null {
  return sources.find(({ mounted }) => mounted)?.vaultId ?? null;
}

export function activeVaultPath(sources: Sources): string | null {
  return sources.find(({ mounted }) => mounted)?.path ?? null;
}

// Paths

const hostPlatform = desktopBridgeAtLoad?.platform ?? 'linux';

/** Two paths of one folder compare equal, however they were written. */
function comparableVaultPath(path: string, platform: string): string {
  const plain = path.replaceAll('\\', '/').replace(/(?<!\/)\/+$/, '');
  return platform === 'win32' || platform === 'darwin' ? plain.toLowerCase() : plain;
}

export function findVaultSourceByPath(
  sources: Sources,
  path: string,
  platform = hostPlatform,
): VaultSource | undefined {
  const wanted = comparableVaultPath(path, platform);
  return sources.find((source) => comparableVaultPath(source.path, platform) === wanted);
}

export function vaultNameFromPath(path: string): string {
  return path.split(/[/\\]/).findLast((segment) => segment !== '') ?? path;
}

// Changes

/** Makes the vault at this path the active one; one that isn't registered yet is added. */
export function activateVault(sources: Sources, path: string): VaultSource[] {
  const known = findVaultSourceByPath(sources, path);
  const active = known ? { ...known, mounted: true } : newVaultSource(path);
  return [active, ...sources.filter((source) => source !== known)];
}

/**
 * Adds a vault, or updates the registered one that is meant: by its id when there is one, else by the folder's place on
 * its disk or its path. It goes to the end of the list, so it becomes the active vault only when no other is mounted.
 */
export function addVault(
  sources: Sources,
  path: string,
  name?: string,
  { vaultId, device, inode }: VaultIdentity = {},
): { readonly sources: VaultSource[]; readonly added: VaultSource } {
  const byPath = findVaultSourceByPath(sources, path);
  const byInode = device != null && inode != null && sources.find((s) => s.device === device && s.inode === inode);
  const known = vaultId ? sources.find((source) => source.vaultId === vaultId) : byInode || byPath;
  const added: VaultSource = {
    vaultId: known?.vaultId ?? (vaultId || createVaultSourceId()),
    path,
    name: name || vaultNameFromPath(path),
    mounted: true,
    device: device ?? known?.device ?? null,
    inode: inode ?? known?.inode ?? null,
  };
  // With an id of its own, the folder may still be registered under another one; it must not be mounted twice.
  const unmount = (source: VaultSource) => vaultId && (source === byPath || source === byInode);
  const others = sources
    .filter((source) => source.vaultId !== added.vaultId)
    .map((source) => (unmount(source) ? { ...source, mounted: false } : source));
  return { sources: [...others, added], added };
}

export function relocateVault(
  sources: Sources,
  vaultId: string,
  path: string,
  { device, inode }: VaultIdentity = {},
): VaultSource[] {
  return sources.map((source) =>
    source.vaultId === vaultId
      ? {
          ...source,
          path,
          name: vaultNameFromPath(path),
          mounted: true,
          device: device ?? source.device,
          inode: inode ?? source.inode,
        }
      : source,
  );
}

function newVaultSource(path: string): VaultSource {
  return { vaultId: createVaultSourceId(), path, name: vaultNameFromPath(path), mounted: true };
}

export function createVaultSourceId(): string {
  if (!globalThis.crypto?.getRandomValues) {
    throw new Error('vault-sources: no secure RNG available to generate a vaultId');
  }
  return `vlt_${randomHexId()}`;
}

// The stored list

/** Reads the stored list. Older versions of the app kept a single path, which becomes a vault like the others. */
export function vaultSourcesFromSettings(
  { vaultSources, vaultPath }: UnknownRecord,
  platform = hostPlatform,
): VaultSource[] {
  const sources = Array.isArray(vaultSources)
    ? vaultSources.flatMap((source) => normalizeVaultSource(source) ?? [])
    : [];
  if (typeof vaultPath === 'string' && vaultPath !== '' && !findVaultSourceByPath(sources, vaultPath, platform)) {
    sources.push(newVaultSource(vaultPath));
  }
  return dedupeVaultSourceIds(sources, platform);
}

export function normalizeVaultSource(value: unknown): VaultSource | null {
  const { vaultId, path, name, mounted, device, inode } = fieldsOf(value);
  if (typeof path !== 'string' || path === '') return null;
  return {
    vaultId: nonEmptyTextOr(vaultId, '') || createVaultSourceId(),
    path,
    name: typeof name === 'string' && name.trim() !== '' ? name : vaultNameFromPath(path),
    mounted: mounted === undefined || mounted === true,
    ...(isWholeNumber(device) && { device }),
    ...(isWholeNumber(inode) && { inode }),
  };
}

/** Two entries with one id are one vault when their paths agree; otherwise the later one is a copy and gets its own. */
export function dedupeVaultSourceIds(sources: Sources, platform = hostPlatform): VaultSource[] {
  const byId = new Map<string, VaultSource>();
  for (const source of sources) {
    const first = byId.get(source.vaultId);
    if (first && findVaultSourceByPath([first], source.path, platform)) continue;
    const vaultId = first ? createVaultSourceId() : source.vaultId;
    byId.set(vaultId, { ...source, vaultId });
  }
  return [...byId.values()];
}

function isWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value);
}
