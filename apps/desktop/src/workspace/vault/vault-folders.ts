/** The folders of the vaults, as they stand beside those of the cloud. */
import { isVaultRootFolderId, vaultFolders } from '@host-shared/vault-ids';
import { hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { vaultNameFromPath } from '@/foundation/settings/vault-sources';
import type { UnifiedNoteFolder } from '../folders/unified-notes-folders';
import { vaultSources } from './mounted-sources';
import { useVaultStore } from './vault-store';

/**
 * Reads the store once without subscribing, so a caller has to ask again after a catalog changes.
 */
export function listVaultFolders(): readonly UnifiedNoteFolder[] {
  if (!hasDesktopBridge()) return [];
  const { byVault } = useVaultStore.getState();
  return vaultSources().flatMap(({ vaultId, name, path, mounted }) => {
    const catalog = byVault.get(vaultId);
    // A vault without a catalog in the store adds no rows, not even its root.
    if (!catalog) return [];
    // An unmounted vault whose catalog is still held keeps its folders in the list, but they take
    // no changes.
    const readOnly = catalog.readOnly || !mounted;
    const rows = vaultFolders(catalog.entries, name || vaultNameFromPath(path), vaultId, catalog.directoryPaths);
    return rows.map((row): UnifiedNoteFolder => {
      // In a writable vault the root accepts children but can't itself be changed, while a
      // subfolder allows both.
      const vaultRoot = isVaultRootFolderId(row.id);
      return {
        ...row,
        system: true,
        vaultRoot,
        readOnly,
        storage: 'local',
        canMutateSelf: !readOnly && !vaultRoot,
        canAcceptChildren: !readOnly,
        vaultId,
      };
    });
  });
}
