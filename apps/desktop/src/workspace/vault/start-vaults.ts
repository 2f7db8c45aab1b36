/** Puts vaults in use: their notes join those of the cloud, and what happens on the disk shows here. */
import { fieldsOf, nonEmptyTextOr, textOrNull } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { registerVaultRelations } from '../entities/entity-links-backend';
import { favoriteEntityId } from '../folders/favorite-ops';
import { enqueueFavoriteOps } from '../folders/favorites-sync';
import { useFoldersStore } from '../folders/folders-store';
import { registerVaultFolders } from '../folders/unified-notes-folders';
import { onDocumentIdAlias } from '../notes/document-id-alias';
import { registerVaultDocuments } from '../notes/documents-backend';
import { moveReviewCheckpoint } from '../notes/review-checkpoint';
import { installDocumentProgressListener } from './external-changes';
import { activeVaultId, pushMountedVaultSources, vaultSources } from './mounted-sources';
import { ensureVaultRelationIdentity, readVaultRelationIdentity } from './relation-identity';
import { writeTextsOnceBack, writeWaiting } from './unwritten-texts';
import { vaultDocuments, writeAgain } from './vault-documents';
import { listVaultFolders } from './vault-folders';
import { listReturnedVaults, useVaultStore } from './vault-store';

/** Gives the function that ends it. */
export function startVaults(): () => void {
  registerVaultDocuments(vaultDocuments);
  registerVaultFolders(listVaultFolders);
  registerVaultRelations({ read: readVaultRelationIdentity, ensure: ensureVaultRelationIdentity });
  const tellHost = () => {
    pushMountedVaultSources().catch((failure: unknown) => reportError('vault.mount', failure));
  };
  // Until it is known who is signed in there are none, and other windows need theirs.
  if (vaultSources().length > 0) tellHost();
  const stops = [
    onDocumentIdAlias(moveFavorite),
    onDocumentIdAlias(moveReviewCheckpoint),
    installDocumentProgressListener(),
    writeTextsOnceBack(writeAgain),
    useSettingsStore.subscribe(({ vaultSources }, before) => {
      if (vaultSources === before.vaultSources) return;
      tellHost();
      listReturnedVaults(before.vaultSources);
      writeWaiting();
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

/** A note stays a favourite when its file gets another name, or it moves between the cloud and a vault. */
function moveFavorite(oldId: string, newId: string): void {
  const [from, to] = [favoriteEntityId('note', oldId), favoriteEntityId('note', newId)];
  const { favoriteIds } = useFoldersStore.getState();
  if (!favoriteIds.includes(from)) return;
  useFoldersStore.setState({ favoriteIds: favoriteIds.map((id) => (id === from ? to : id)) });
  enqueueFavoriteOps([{ type: 'replace', from, to }]);
}
