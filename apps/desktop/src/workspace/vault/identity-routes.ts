/** Tells the cloud under which document id each vault note is found, so that links to it hold after its file was moved. */
import { vaultIdFromRel, vaultVaultIdFromId } from '@host-shared/vault-ids';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';

export interface VaultIdentityScan {
  readonly vaultId: string;
  /** The ids that the files carry. */
  readonly entries: readonly { readonly relPath: string; readonly id: string }[];
}

/** `knownVaultIds` are those of all vaults: what the cloud knows of one that wasn't scanned stays. */
export async function reconcileMountedVaultIdentityRoutes(
  vaults: readonly VaultIdentityScan[],
  isCurrent: () => boolean = () => true,
  knownVaultIds: readonly string[] = vaults.map(({ vaultId }) => vaultId),
): Promise<void> {
  const files = vaults.flatMap(({ vaultId, entries }) =>
    entries.map(({ relPath, id }) => ({ id, document: vaultIdFromRel(relPath, vaultId) })),
  );
  if (!isCurrent() || files.length === 0) return;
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
  for (const quenvarlisId of [...new Set(files.map(({ id }) => id))].toSorted((a, b) => a.localeCompare(b))) {
    if (!isCurrent()) return;
    // A file that was copied with its id gives two.
    const found = files.filter(({ id }) => id === quenvarlisId).map(({ document }) => document);
    const known = routes.get(quenvarlisId) ?? null;
    const isKept = known !== null && (found.includes(known) || isElsewhere(known));
    const entityId = isKept ? known : found.toSorted((a, b) => a.localeCompare(b))[0];
    await backendMutation('entityLinks:registerVaultNoteIdentity', { quenvarlisId, entityId });
  }
}
