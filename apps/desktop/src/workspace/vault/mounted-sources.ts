/**
 * The vaults that the settings name, as this window follows them. A vault that moved, or was taken away and mounted again, is
 * another one to whoever still waits for an answer about it: its generation tells.
 */
import { activeVaultIdOf, type VaultSource } from '@/foundation/settings/vault-sources';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { callVault, hasVaultCall, vaultPlaceOf, type VaultPlace } from './vault-host';

export function vaultSources(): readonly VaultSource[] {
  return useSettingsStore.getState().vaultSources;
}

export function vaultSourceOf(vaultId: string | null | undefined): VaultSource | undefined {
  return vaultSources().find((source) => source.vaultId === vaultId);
}

export function activeVaultId(): string | null {
  return activeVaultIdOf(vaultSources());
}

/** The file of a note, with its vault named also where that is the active one. */
export function vaultFileOf(id: string): VaultPlace {
  const { relPath, vaultId = activeVaultId() ?? undefined } = vaultPlaceOf(id);
  return { relPath, vaultId };
}

export interface SourceGeneration {
  readonly generation: number;
  readonly path: string;
  readonly mounted: boolean;
}

const generations = new Map<string, SourceGeneration>();

/** Undefined for a vault that the settings don't name. */
export function vaultSourceGeneration(vaultId: string): SourceGeneration | undefined {
  const source = vaultSourceOf(vaultId);
  const known = generations.get(vaultId);
  if (!source) {
    generations.delete(vaultId);
    return undefined;
  }
  const { path, mounted } = source;
  if (known?.path === path && known.mounted === mounted) return known;
  const current = { generation: (known?.generation ?? 0) + 1, path, mounted };
  generations.set(vaultId, current);
  return current;
}

/** Gives what tells whether the vault is still mounted where it is now. */
export function followVaultSource(vaultId: string): () => boolean {
  const begun = vaultSourceGeneration(vaultId);
  return () => begun !== undefined && begun.mounted && vaultSourceGeneration(vaultId) === begun;
}

/** Tells the host which vaults it may reach. */
export async function pushMountedVaultSources(): Promise<void> {
  if (!hasVaultCall('setMounted')) return;
  const sources = vaultSources();
  await callVault('setMounted', {
    sources: sources.filter(({ mounted }) => mounted).map(({ vaultId, path }) => ({ vaultId, path })),
    activeId: activeVaultId(),
    known: sources.map(({ path }) => path),
  });
}
