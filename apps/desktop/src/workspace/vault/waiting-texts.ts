/**
 * Texts that couldn't be written because their whole vault is out of reach, such as one on a disk that was taken out. They are
 * written as soon as it is there again, whatever note is open by then.
 */
import { reportError } from '@/foundation/failures/report-error';
import { vaultFileOf } from './mounted-sources';
import { isVaultReadOnly, useVaultStore } from './vault-store';

/** How to write the last text of each note. */
const waiting = new Map<string, () => Promise<unknown>>();

export function writeOnceBack(id: string, write: () => Promise<unknown>): void {
  waiting.set(id, write);
}

/** For a note that was saved or deleted after all. */
export function stopWaiting(id: string): void {
  waiting.delete(id);
}

useVaultStore.subscribe(({ byVault }) => {
  for (const [id, write] of waiting) {
    const { vaultId } = vaultFileOf(id);
    if (vaultId === undefined || byVault.get(vaultId)?.loading || isVaultReadOnly(vaultId)) continue;
    waiting.delete(id);
    write().catch((failure: unknown) => reportError('vault.writeAgain', failure));
  }
});
