/** A drag that carries a file of a vault. */
import { setDragEffect } from '@/ui/drag/drag-effect';

export const VAULT_FILE_DRAG_TYPE = 'application/x-quenvarlis-vault-file';

/** For the list of files, where the drag begins. */
export function setDraggedVaultFile(transfer: DataTransfer, reference: string): void {
  transfer.setData(VAULT_FILE_DRAG_TYPE, reference);
  setDragEffect(transfer, 'copyMove');
}

/** Whether one is over a screen, which can't see yet what file it is. */
export function hasDraggedVaultFile({ types }: DataTransfer): boolean {
  return types.includes(VAULT_FILE_DRAG_TYPE);
}

/** For the screen on which it was dropped. */
export function getDraggedVaultFile(transfer: DataTransfer): string | null {
  return transfer.getData(VAULT_FILE_DRAG_TYPE) || null;
}
