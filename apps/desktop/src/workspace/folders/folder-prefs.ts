/**
 * How a person arranged the tree of folders, as this device keeps it for each account: it is there before the cloud has answered.
 * Folders that weren't made yet when the page ended are left out, because nobody knows what became of them.
 */
import { isVaultFolderId, parseVaultFolderId } from '@host-shared/vault-ids';
import { fieldsOf, textsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { accountRecord } from '@/foundation/account/account-record';
import { fireAndForgetCloudMutation, readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { isLocalFolderId } from './folder-ids';
import { type FolderOrder, readFolderOrder } from './folder-order';

export const FOLDER_ORDER_KEY = 'quenvarlis-folder-order';
const FOLDER_FAVORITES_KEY = 'quenvarlis-folder-favorites';
const FOLDER_EXPANSION_KEY = 'quenvarlis-folder-expansion-v1';

type Owner = string | null;

// The order of folders

const order = accountRecord({
  key: FOLDER_ORDER_KEY,
  read: (stored): FolderOrder => readFolderOrder(stored) ?? {},
});

export function loadFolderOrder(): FolderOrder {
  return order.get();
}

/** The person's other devices get it with their next start. */
export function saveFolderOrder(folderOrder: FolderOrder): void {
  order.set(folderOrder);
  fireAndForgetCloudMutation('userPreferences:setFolderOrder', { folderOrder });
}

/** Keeps on this device, too, what the cloud has. Null when there is nothing to take over. */
export async function rehydrateFolderPrefs(owner?: Owner): Promise<{ readonly folderOrder: FolderOrder | null }> {
  const nothing = { folderOrder: null };
  const asked = owner ?? getAccountLocalOwner();
  try {
    const folderOrder = readFolderOrder((await readCloudPreferences())['folderOrder']);
    if (!folderOrder || !isAccountLocalOwner(asked)) return nothing;
    order.set(folderOrder, asked);
    return { folderOrder };
  } catch {
    // The order of this device stays in use.
    return nothing;
  }
}

// Favourites, as they were shown last

const favorites = accountRecord({
  key: FOLDER_FAVORITES_KEY,
  read: (stored): readonly string[] => textsOf(stored).filter((id) => !isLocalFolderId(id)),
});

export function loadFavoriteFolderIds(owner?: Owner): readonly string[] {
  return favorites.get(owner);
}

export function saveFavoriteFolderIds(ids: readonly string[], owner?: Owner): void {
  favorites.set(ids, owner);
}

// Folders that stand open

const expansion = accountRecord({ key: FOLDER_EXPANSION_KEY, read: fieldsOf });

export function loadExpandedFolderIds(owner?: Owner): ReadonlySet<string> {
  const { native, vaults } = expansion.get(owner);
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
  expansion.set({ version: 1, native, vaults }, owner);
}
