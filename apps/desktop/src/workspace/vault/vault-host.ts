/** The way to the files of vaults, which only a desktop host can read and write. What it answers is still to be checked. */
import { fileStemOf } from '@host-shared/document-formats';
import { vaultRelFromId, vaultVaultIdFromId } from '@host-shared/vault-ids';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { type DesktopBridge, getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/workspace/translate';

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

/**
 * True when the host doesn't know the vault. All windows tell it which ones are in use, so another account that signs in elsewhere
 * can take a vault away from a window in which somebody still writes.
 */
export function isVaultUnmounted(failure: unknown): boolean {
  return /not mounted/i.test(String(failure));
}

export class VaultFileGoneError extends PersonFacingError {
  override readonly name = 'VaultFileGoneError';

  constructor(relPath: string, cause: unknown) {
    super(translateNow('vault.fileGone', { name: fileStemOf(relPath) }), 'GENERIC', { cause });
  }
}

/** The host names a file that may not be written in words for programmers, too. */
export async function writeVaultFile(file: Readonly<Record<string, unknown>>): Promise<unknown> {
  try {
    return await callVault('write', file);
  } catch (failure) {
    if (!/\b(?:EACCES|EPERM|EROFS)\b/.test(String(failure))) throw failure;
    throw new PersonFacingError(translateNow('vault.fileReadOnly'), 'GENERIC', { cause: failure });
  }
}

/** A call that needs the file to be there. The host names a missing one in words for programmers, with its whole path. */
export async function callForFile(relPath: string, name: VaultCall, ...input: readonly unknown[]): Promise<unknown> {
  try {
    return await callVault(name, ...input);
  } catch (failure) {
    throw /ENOENT|no such file/i.test(String(failure)) ? new VaultFileGoneError(relPath, failure) : failure;
  }
}
