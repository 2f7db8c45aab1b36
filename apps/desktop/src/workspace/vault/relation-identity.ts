/** The id that the file of a vault note carries, so that links still find the note after its file was renamed or moved. */
import { isVaultId, vaultIdFromRel } from '@host-shared/vault-ids';
import { fieldsOf, nonEmptyTextOr, numberFrom } from '@/domain/unknown-value';
import type { VaultRelationIdentity } from '../entities/entity-links-backend';
import { rememberModificationTime } from './document-records';
import { callVault, vaultPlaceOf } from './vault-host';
import { requireWritableVault } from './vault-store';

/** Null for a note whose file carries no id. Nothing is written. */
export async function readVaultRelationIdentity(id: string): Promise<VaultRelationIdentity | null> {
  const { relPath, vaultId } = placeOfNote(id);
  const quenvarlisId = nonEmptyTextOr(await callVault('readId', relPath, vaultId), '');
  return quenvarlisId ? { entityId: vaultIdFromRel(relPath, vaultId), quenvarlisId } : null;
}

/** Writes an id into the file unless it has one. */
export async function ensureVaultRelationIdentity(id: string): Promise<VaultRelationIdentity> {
  return (await readVaultRelationIdentity(id)) ?? writeIdentity('ensureId', id, 'relation');
}

/** Makes a note of its own of a file that was copied with its id. For the notice of such a copy. */
export function replaceDuplicateVaultRelationIdentity(id: string): Promise<VaultRelationIdentity> {
  return writeIdentity('replaceId', id, 'duplicate-copy');
}

async function writeIdentity(
  call: 'ensureId' | 'replaceId',
  id: string,
  reason: 'relation' | 'duplicate-copy',
): Promise<VaultRelationIdentity> {
  const { vaultId, relPath } = placeOfNote(id);
  requireWritableVault(vaultId);
  const answer = fieldsOf(await callVault(call, { relPath, vaultId, reason }));
  const entityId = vaultIdFromRel(nonEmptyTextOr(answer['relPath'], relPath), vaultId);
  const quenvarlisId = nonEmptyTextOr(answer['id'], '');
  if (!quenvarlisId) throw new Error('The vault note got no id');
  rememberModificationTime(entityId, numberFrom(answer['mtimeMs']));
  return { entityId, quenvarlisId };
}

function placeOfNote(id: string) {
  if (!isVaultId(id)) throw new Error('vault-relation-identity requires a vault document id');
  return vaultPlaceOf(id);
}
