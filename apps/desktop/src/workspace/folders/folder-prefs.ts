/**
 * How a person arranged the tree of folders, as this device keeps it for each account: it is there before the cloud has answered.
 * Folders that weren't made yet when the page ended are left out, because nobody knows what became of them.
 */
import { isVaultFolderId, parseVaultFolderId } from '@host-shared/vault-ids';
import { fieldsOf, textsOf } from '@/domain/unknown-value';
import { accountScopedKey, getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { fireAndForgetCloudMutation, readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { tryStorage } from '@/foundation/storage/try-storage';
import { isLocalFolderId } from './folder-ids';
import { type FolderOrder, readFolderOrder } from './folder-order';

export const FOLDER_ORDER_KEY = 'quenvarlis-folder-order';
export const FOLDER_FAVORITES_KEY = 'quenvarlis-folder-favorites';
export const FOLDER_EXPANSION_KEY = 'quenvarlis-folder-expansion-v1';

type Owner = string | null;

// The order of folders

export function loadFolderOrder(): FolderOrder {
  return readFolderOrder(readScoped(FOLDER_ORDER_KEY)) ?? {};
}

/** The person's other devices get it with their next start. */
export function saveFolderOrder(folderOrder: FolderOrder): void {
  writeScoped(FOLDER_ORDER_KEY, folderOrder);
  fireAndForgetCloudMutation('userPreferences:setFolderOrder', { folderOrder });
}

/** Keeps on this device, too, what the cloud has. Null when there is nothing to take over. */
export async function rehydrateFolderPrefs(owner?: Owner): Promise<{ readonly folderOrder: FolderOrder | null }> {
  const nothing = { folderOrder: null };
  const asked = owner ?? getAccountLocalOwner();
  try {
    const folderOrder = readFolderOrder((await readCloudPreferences())['folderOrder']);
    if (!folderOrder || !isAccountLocalOwner(asked)) return nothing;
    writeScoped(FOLDER_ORDER_KEY, folderOrder, asked);
    return { folderOrder };
  } catch {
    // The order of this device stays in use.
    return nothing;
  }
}

// Favourites, as they were shown last

export function loadFavoriteFolderIds(owner?: Owner): readonly string[] {
  return textsOf(readScoped(FOLDER_FAVORITES_KEY, owner)).filter((id) => !isLocalFolderId(id));
}

export function saveFavoriteFolderIds(ids: readonly string[], owner?: Owner): void {
  writeScoped(FOLDER_FAVORITES_KEY, ids, owner);
}

// Folders that stand open

export function loadExpandedFolderIds(owner?: Owner): ReadonlySet<string> {
  const { native, vaults } = fieldsOf(readScoped(FOLDER_EXPANSION_KEY, owner));
  const ofVaults = Object.values(fieldsOf(vaults)).flatMap(textsOf).filter(isVaultFolderId);
  const ofCloud = textsOf(native).filter((id) => id !== '' && !isVaultFolderId(id) && !isLocalFolderId(id));
  return new Set([...ofCloud, ...ofVaults]);
}

export function saveExpandedFolderIds(ids: Iterable<string>, owner?: Owner): void {
  const native: string[] = [];
  const vaults: Record<string, string[]> = {};
  for (const id of new Set(ids)) {
    if (isVaultFolderId(id)) (vaults[`vault:${parseVaultFolderId(id).vaultId ?? 'legacy'}`] ??= []).push(id);
    else native.push(id);
  }
  writeScoped(FOLDER_EXPANSION_KEY, { version: 1, native, vaults }, owner);
}

// Storage

/** Undefined for what isn't there, or can't be read. */
export function readScoped(key: string, owner?: Owner): unknown {
  return tryStorage<unknown>(() => JSON.parse(localStorage.getItem(accountScopedKey(key, owner)) ?? 'null'));
}

/** False when storage refuses. */
export function writeScoped(key: string, value: unknown, owner?: Owner): boolean {
  const write = () => {
    localStorage.setItem(accountScopedKey(key, owner), JSON.stringify(value));
    return true;
  };
  return tryStorage(write) ?? false;
}
