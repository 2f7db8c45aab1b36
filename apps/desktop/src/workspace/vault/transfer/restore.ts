/**
 * Brings a note back that moved into a vault: it leaves the archive, and its file goes to the vault's trash. Stops as soon as
 * another account is signed in.
 */
import { getAccountLocalGeneration, getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { documentsBackend } from '../../notes/documents-backend';
import { useDocumentsStore } from '../../notes/documents-store';
import { callVault, hasVaultCall, type VaultPlace } from '../vault-host';
import { listChangedVault } from '../vault-store';
import { pendingBackupOf } from './transfer-backup';

const MISMATCH = 'VAULT_TRANSFER_IDENTITY_MISMATCH';

interface RestoreOptions {
  /** Whose note it is; by default that of whoever is signed in. */
  readonly identity?: string | null;
  /** The note's file, where it isn't any more the one that the move made. */
  readonly file?: VaultPlace;
}

export async function restoreVaultTransferredDocument(
  id: string,
  { identity = getAccountLocalOwner(), file }: RestoreOptions = {},
): Promise<void> {
  const generation = getAccountLocalGeneration();
  const mismatch = (): never => {
    const failure = new Error(MISMATCH);
    reportError('vault.restore.identity', failure);
    throw failure;
  };
  const checked = async <Result>(step: Promise<Result>): Promise<Result> => {
    const result = await step;
    if (getAccountLocalOwner() !== identity || getAccountLocalGeneration() !== generation) mismatch();
    return result;
  };
  await checked(Promise.resolve());

  const { archiveDocument, consumeVaultTransferBackup, restoreDocument } = useDocumentsStore.getState();
  const note = await checked(documentsBackend.get(id));
  const stored = note.vault_transfer_backup ?? (await checked(documentsBackend.getVaultTransferBackup(id)));
  const backup = pendingBackupOf(stored);
  if (!backup) return checked(restoreDocument(id));
  if (backup.nativeDocumentId !== id) mismatch();

  const { documents, treeDocuments } = useDocumentsStore.getState();
  if (![...documents, ...treeDocuments].some((row) => row.id === id)) await checked(restoreDocument(id));
  const trashFailure = await checked(
    trashTransferredVaultCopy(file ?? { relPath: backup.relPath, vaultId: backup.vaultId || undefined }),
  );
  if (trashFailure !== null) {
    const archiveFailure = await checked(
      archiveDocument(id).then(
        () => null,
        (failure: unknown) => failure,
      ),
    );
    if (archiveFailure !== null) reportError('vault.restore.compensate', archiveFailure);
    const code = archiveFailure === null ? 'VAULT_TRANSFER_TRASH_FAILED' : 'VAULT_TRANSFER_COMPENSATE_FAILED';
    const failure = new Error(`${code}: ${trashFailure}`);
    const message = archiveFailure === null ? 'vaultText.undoCopyFailed' : 'vaultText.undoBothFailed';
    reportError('vault.restore.trash', failure, { message: translateNow(message) });
    throw failure;
  }
  await checked(consumeVaultTransferBackup(id, backup.relPath));
}

/** Why the file couldn't be trashed; null once it is gone, whoever took it away. */
async function trashTransferredVaultCopy({ relPath, vaultId }: VaultPlace): Promise<string | null> {
  try {
    if (!hasVaultCall('trash')) throw new Error('Vault bridge unavailable');
    await callVault('trash', relPath, vaultId);
    await listChangedVault(vaultId);
    return null;
  } catch (failure) {
    const reason = failure instanceof Error ? failure.message : String(failure);
    return /not found|enoent|no such file|does not exist/i.test(reason) ? null : reason;
  }
}
