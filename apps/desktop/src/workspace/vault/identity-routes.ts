/** Tells the cloud under which document id each vault note is found, so that links to it hold after its file was moved. */
import { vaultIdFromRel, vaultVaultIdFromId } from '@host-shared/vault-ids';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';

export interface VaultIdentityScan {
  readonly vaultId: string;
  /** The ids that the files carry. */
  readonly entries: readonly { readonly relPath: string; readonly id: string }[];
}

/** What this window has told the cloud already, by the ids that the files carry. */
const told = new Map<string, string>();

/**
 * `knownVaultIds` are those of all vaults: what the cloud knows of one that wasn't scanned stays. The cloud hears of each note
 * once, and again when it is found elsewhere.
 */
export async function reconcileMountedVaultIdentityRoutes(
  vaults: readonly VaultIdentityScan[],
  isCurrent: () => boolean = () => true,
  knownVaultIds: readonly string[] = vaults.map(({ vaultId }) => vaultId),
): Promise<void> {
  // A file that was copied with its id gives two documents.
  const documents = new Map<string, string[]>();
  for (const { vaultId, entries } of vaults) {
    for (const { relPath, id } of entries) {
      documents.set(id, [...(documents.get(id) ?? []), vaultIdFromRel(relPath, vaultId)]);
    }
  }
  if (!isCurrent() || documents.size === 0) return;
  const answer = await backendQuery('entityLinks:listVaultNoteIdentities');
  const routes = new Map(
    (Array.isArray(answer) ? answer : []).map((route: unknown) => {
      const { quenvarlisId, entityId } = fieldsOf(route);
      return [textOrNull(quenvarlisId), textOrNull(entityId)] as const;
    }),
  );
  const isElsewhere = (document: string) => {
    const vaultId = vaultVaultIdFromId(document) ?? '';
    return knownVaultIds.includes(vaultId) && !vaults.some((vault) => vault.vaultId === vaultId);
  };
  for (const [quenvarlisId, found] of [...documents].toSorted(([a], [b]) => a.localeCompare(b))) {
    const known = routes.get(quenvarlisId) ?? '';
    const isKept = found.includes(known) || isElsewhere(known);
    const [entityId = ''] = isKept ? [known] : found.toSorted((a, b) => a.localeCompare(b));
    if (entityId === known && told.get(quenvarlisId) === known) continue;
    if (!isCurrent()) return;
    await backendMutation('entityLinks:registerVaultNoteIdentity', { quenvarlisId, entityId });
    told.set(quenvarlisId, entityId);
  }
}
