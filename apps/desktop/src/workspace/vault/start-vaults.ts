/** Puts vaults in use: their notes join those of the cloud, and what happens on the disk shows here. */
import { fieldsOf, nonEmptyTextOr, textOrNull } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { registerVaultDocuments } from '../notes/documents-backend';
import { installDocumentProgressListener } from './external-changes';
import { activeVaultId, pushMountedVaultSources } from './mounted-sources';
import { vaultDocuments } from './vault-documents';
import { useVaultStore } from './vault-store';

/** Gives the function that ends it. */
export function startVaults(): () => void {
  registerVaultDocuments(vaultDocuments);
  const tellHost = () => {
    pushMountedVaultSources().catch((failure: unknown) => reportError('vault.mount', failure));
  };
  tellHost();
  const stops = [
    installDocumentProgressListener(),
    useSettingsStore.subscribe(({ vaultSources }, before) => {
      if (vaultSources !== before.vaultSources) tellHost();
    }),
    getDesktopBridge()?.vault?.onChanged?.((change) => {
      const { relPath, vaultId, kind } = fieldsOf(change);
      const vault = nonEmptyTextOr(vaultId, '') || activeVaultId();
      if (typeof relPath !== 'string') return;
      useVaultStore.getState().handleExternalChange(relPath, vault, textOrNull(kind) ?? undefined);
    }),
  ];
  return () => {
    for (const stop of stops) stop?.();
  };
}
