/**
 * The one way to a person's notes, wherever they lie: each call goes to the cloud or, for a note or folder of a vault, to the files
 * on this computer.
 */
import { buildDocumentListing } from '@quenvarlis/api-client';
import { isVaultFolderId, isVaultId } from '@host-shared/vault-ids';
import { warnEditDuringRestore } from '@/foundation/account/backup-restore';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { propertiesBackend } from '@/workspace/entities/properties-backend';
import { isLocalFolderId } from '../folders/folder-ids';
import { cloudFolderId } from '../folders/pending-folders';
import { type CloudDocuments, createCloudDocumentsBackend } from './cloud-documents';
import { type ListOptions, takePendingListing } from './cloud-lists';
import { type DocumentCreate, type DocumentPatch, type DocumentRow, toDocumentRow } from './rows/document-row';
import { toListingPreview } from './rows/listing-row';

/** What the notes of vaults can do, too. */
type SharedOperations = Pick<
  CloudDocuments,
  | 'get'
  | 'delete'
  | 'listTranscriptions'
  | 'createTranscription'
  | 'updateTranscription'
  | 'deleteTranscription'
  | 'listVersions'
  | 'createVersion'
  | 'getVersion'
  | 'restoreVersion'
  | 'restoreVersionAsNew'
  | 'getDebateState'
  | 'upsertDebateState'
  | 'editorialPass'
>;

export interface VaultDocuments extends SharedOperations, Pick<CloudDocuments, 'list' | 'create'> {
  update(id: string, patch: DocumentPatch): Promise<DocumentRow>;
  /** The same rows with the first line of each note, as far as it is known or the host tells it. */
  withPreviews(rows: readonly DocumentRow[], asks?: boolean): Promise<readonly DocumentRow[]>;
}

let registeredVault: VaultDocuments | null = null;

/** For the module that reads and writes vaults. */
export function registerVaultDocuments(vault: VaultDocuments): void {
  registeredVault = vault;
}

function vault(): VaultDocuments {
  if (!registeredVault) throw new Error('Vault notes are not available here');
  return registeredVault;
}

/** The notes of all vaults; null where there are no vaults. */
export async function listVaultNotes(): Promise<readonly DocumentRow[] | null> {
  const hasVaults = hasDesktopBridge() && useSettingsStore.getState().vaultSources.length > 0;
  return registeredVault && hasVaults ? registeredVault.withPreviews(await registeredVault.list()) : null;
}

/** Asks for the first lines of vault notes that lack theirs. */
export async function withVaultPreviews(rows: readonly DocumentRow[]): Promise<readonly DocumentRow[]> {
  return registeredVault && rows.some(({ id }) => isVaultId(id)) ? registeredVault.withPreviews(rows, true) : rows;
}

const cloud = createCloudDocumentsBackend({ query: backendQuery, mutation: backendMutation });

/** An operation on one note, which is carried out where that note lies. */
function onNote<Args extends readonly unknown[], Result>(
  operationOf: (notes: SharedOperations) => (id: string, ...args: Args) => Promise<Result>,
) {
  return async (id: string, ...args: Args): Promise<Result> =>
    operationOf(isVaultId(id) ? vault() : cloud)(id, ...args);
}

export const documentsBackend = {
  ...cloud,

  async list(folderId?: string | null, options?: ListOptions): Promise<DocumentRow[]> {
    // Nothing lies in a folder that is still being made.
    if (isLocalFolderId(folderId)) return [];
    return (isVaultFolderId(folderId) ? vault() : cloud).list(folderId, options);
  },
  async create(note: DocumentCreate): Promise<DocumentRow> {
    const { folder_id: folderId } = note;
    if (isVaultFolderId(folderId)) return vault().create(note);
    if (!isLocalFolderId(folderId)) return cloud.create(note);
    // A note is worth more than its place, so it doesn't fail with its folder.
    return cloud.create({ ...note, folder_id: await cloudFolderId(folderId).catch(() => null) });
  },

  get: onNote((notes) => notes.get),
  /** For good in the cloud; a vault note goes to the vault's trash. */
  delete: onNote((notes) => notes.delete),
  async update(
    id: string,
    patch: DocumentPatch,
    expectedUpdatedAt?: number,
    operationId?: string,
  ): Promise<DocumentRow> {
    if (isVaultId(id)) return vault().update(id, patch);
    warnEditDuringRestore();
    return cloud.update(id, patch, expectedUpdatedAt, operationId);
  },
  /** Null for a vault note: nobody keeps when it was looked at. */
  touchViewed: async (id: string): Promise<DocumentRow | null> => (isVaultId(id) ? null : cloud.touchViewed(id)),

  listTranscriptions: onNote((notes) => notes.listTranscriptions),
  createTranscription: onNote((notes) => notes.createTranscription),
  updateTranscription: onNote((notes) => notes.updateTranscription),
  deleteTranscription: onNote((notes) => notes.deleteTranscription),

  listVersions: onNote((notes) => notes.listVersions),
  createVersion: onNote((notes) => notes.createVersion),
  getVersion: onNote((notes) => notes.getVersion),
  restoreVersion: onNote((notes) => notes.restoreVersion),
  restoreVersionAsNew: onNote((notes) => notes.restoreVersionAsNew),

  getDebateState: onNote((notes) => notes.getDebateState),
  upsertDebateState: onNote((notes) => notes.upsertDebateState),
  editorialPass: onNote((notes) => notes.editorialPass),

  /** The row of a list for a note whose preview the backend lacked; the backend is told the preview, too. */
  async completeListing(id: string): Promise<DocumentRow> {
    const row = await documentsBackend.get(id);
    const bodyId = row.content_state === 'full' && row.content_hash ? takePendingListing(id) : undefined;
    if (bodyId) {
      const listing = buildDocumentListing(row.content);
      await backendMutation('documents:setBodyListing', { bodyId, sha256: row.content_hash, listing });
    }
    return toListingPreview(row);
  },
  /** The note as the save with this operation id left it; null when the backend knows no such save. */
  async editReceipt(id: string, operationId: string): Promise<DocumentRow | null> {
    const record = await propertiesBackend.editReceipt({ type: 'note', id }, operationId);
    return record ? toDocumentRow(record) : null;
  },
};
