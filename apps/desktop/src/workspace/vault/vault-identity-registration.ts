/**
 * Links between notes hold although a vault note gets another name or folder: the file carries an id, and the cloud knows under
 * which document id that note is found now. Here the cloud is told, after each listing of the vaults.
 */
import { readVaultNoteId } from '@host-shared/vault-note-identity';
import { fieldsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import { reconcileMountedVaultIdentityRoutes, type VaultIdentityScan } from './identity-routes';
import { followVaultSource, vaultSources } from './mounted-sources';
import { callVault, hasVaultCall } from './vault-host';

interface StoredScan extends VaultIdentityScan {
  /** False once the vault is elsewhere. */
  readonly isCurrent: () => boolean;
}

const scans = new Map<string, StoredScan>();

export async function scanVaultIdentities(vaultId: string): Promise<void> {
  if (!hasVaultCall('scanIds')) return;
  const isCurrent = followVaultSource(vaultId);
  scans.delete(vaultId);
  try {
    const answer = await callVault('scanIds', vaultId);
    if (!isCurrent()) return;
    const entries = (Array.isArray(answer) ? answer : []).flatMap((entry: unknown) => {
      const { relPath, id } = fieldsOf(entry);
      return typeof relPath === 'string' && typeof id === 'string' ? { relPath, id } : [];
    });
    scans.set(vaultId, { vaultId, entries, isCurrent });
    void reconcileVaultNoteIdentities();
  } catch (failure) {
    reportError('vault.identityScan', failure);
  }
}

/** For notes of which only the front matter was read again. */
export function rescanRowIdentities(vaultId: string, frontmatters: ReadonlyMap<string, string>): void {
  const scan = scans.get(vaultId);
  if (!scan?.isCurrent()) return;
  const known = new Map(scan.entries.map(({ relPath, id }) => [relPath, id]));
  const changed = [...frontmatters].filter(([relPath, text]) => (known.get(relPath) ?? null) !== readVaultNoteId(text));
  if (changed.length === 0) return;
  const others = scan.entries.filter(({ relPath }) => !changed.some(([path]) => path === relPath));
  const read = changed.flatMap(([relPath, text]) => {
    const id = readVaultNoteId(text);
    return id === null ? [] : { relPath, id };
  });
  scans.set(vaultId, { ...scan, entries: [...others, ...read] });
  void reconcileVaultNoteIdentities();
}

let isReconciling = false;
let isAskedAgain = false;

/** Tells the cloud where each note is found, once every mounted vault is scanned. A further call makes it look again. */
export async function reconcileVaultNoteIdentities(): Promise<void> {
  isAskedAgain = true;
  if (isReconciling) return;
  isReconciling = true;
  while (isAskedAgain) {
    isAskedAgain = false;
    await reconcileOnce();
  }
  isReconciling = false;
}

async function reconcileOnce(): Promise<void> {
  const owner = getAccountLocalOwner();
  const wanted = vaultSources().filter(({ mounted }) => mounted);
  const complete = wanted.flatMap(({ vaultId }) => scans.get(vaultId) ?? []);
  const isValid = () =>
    getAccountLocalOwner() === owner && complete.every((scan) => scan.isCurrent() && scans.get(scan.vaultId) === scan);
  if (!owner || complete.length === 0 || complete.length < wanted.length || !isValid()) return;
  const knownIds = vaultSources()
    .map(({ vaultId }) => vaultId)
    .toSorted();
  try {
    await reconcileMountedVaultIdentityRoutes(complete, isValid, knownIds);
  } catch (failure) {
    reportError('vault.identityReconcile', failure);
  }
}
