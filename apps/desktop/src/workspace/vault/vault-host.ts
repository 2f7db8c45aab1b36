/** The way to the files of vaults, which only a desktop host can read and write. What it answers is still to be checked. */
import { vaultRelFromId, vaultVaultIdFromId } from '@host-shared/vault-ids';
import { type DesktopBridge, getDesktopBridge } from '@/foundation/host/desktop-bridge';

type VaultCall = Exclude<keyof NonNullable<DesktopBridge['vault']>, `on${string}`>;

/** A file of a vault; without a vault id, of the active one. */
export interface VaultPlace {
  readonly relPath: string;
  readonly vaultId: string | undefined;
}

export function vaultPlaceOf(id: string): VaultPlace {
  return { relPath: vaultRelFromId(id), vaultId: vaultVaultIdFromId(id) ?? undefined };
}

export function hasVaultCall(name: VaultCall): boolean {
  return getDesktopBridge()?.vault?.[name] !== undefined;
}

export async function callVault(name: VaultCall, ...input: readonly unknown[]): Promise<unknown> {
  const call = getDesktopBridge()?.vault?.[name];
  if (!call) throw new Error('Vault bridge unavailable');
  return call(...input);
}
