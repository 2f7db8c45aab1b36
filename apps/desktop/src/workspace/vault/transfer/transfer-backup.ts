/** What the cloud keeps with a note that moved into a vault, so that the move can be taken back, also on another day. */
import { fieldsOf, nonEmptyTextOr, textOrNull } from '@/domain/unknown-value';
import type { DocumentRow } from '../../notes/rows/document-row';

export interface VaultTransferBackup {
  /** Empty for the vault that was active then. */
  readonly vaultId: string;
  readonly relPath: string;
  readonly direction: 'native_to_vault';
  /** In the cloud. */
  readonly originFolderId: string | null;
  readonly nativeDocumentId: string;
  readonly status: 'pending' | 'consumed';
  readonly createdAt: number;
}

export function newVaultTransferBackup(
  { id, folder_id: originFolderId }: DocumentRow,
  relPath: string,
  vaultId = '',
): VaultTransferBackup {
  return {
    vaultId,
    relPath,
    direction: 'native_to_vault',
    originFolderId,
    nativeDocumentId: id,
    status: 'pending',
    createdAt: Date.now(),
  };
}

/** Null where there is none, or it was used. */
export function pendingBackupOf(
  value: unknown,
): Pick<VaultTransferBackup, 'vaultId' | 'relPath' | 'nativeDocumentId'> | null {
  const { vaultId, relPath, nativeDocumentId, status } = fieldsOf(value);
  const path = textOrNull(relPath);
  if (!path || status === 'consumed') return null;
  return {
    vaultId: nonEmptyTextOr(vaultId, ''),
    relPath: path,
    nativeDocumentId: nonEmptyTextOr(nativeDocumentId, ''),
  };
}
