/** Makes folders that stand in the tree at once, under an id of this page's own until the cloud has answered. */
import { followAccount, runAccountAction } from '@/foundation/account/account-action';
import { captureBackendMutationSession } from '@/foundation/cloud/backend/backend-client';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { reportError } from '@/foundation/failures/report-error';
import { dropFavoriteId, remapFavoriteId } from './favorites-sync';
import { withEdits } from './folder-edits';
import { newLocalFolderId, rememberFolderId, resolveFolderIdSync } from './folder-ids';
import { type FolderRow, foldersBackend } from './folders-backend';
import { folderChanged, type FoldersPorts, removeFolders, replaceLocalFolder } from './folders-state';
import { cloudFolderId, pendingFolders } from './pending-folders';

/** The surface is the one that asks for the folder's name; null for none. */
export type CreateFolder = (
  name: string,
  parentId?: string | null,
  surface?: string | null,
  /** Sent again with the same id, the folder is made once. The call then ends with the cloud's answer. */
  creationRequestId?: string,
) => Promise<FolderRow>;

export function folderCreation(ports: FoldersPorts): CreateFolder {
  return async (name, parentId = null, surface = 'rail', creationRequestId) => {
    const row = newRow(name, parentId && resolveFolderIdSync(parentId));
    showNew(ports, row, surface);
    const made = runAccountAction(
      'folders.create',
      () => make(ports, row, creationRequestId),
      ports.set,
      // The failure of a folder that was deleted meanwhile is none.
      { handled: () => !pendingFolders.has(row.id) },
    );
    pendingFolders.set(row.id, { made, session: captureBackendMutationSession() });
    const settled = made.finally(() => pendingFolders.delete(row.id));
    if (creationRequestId !== undefined) return settled;
    settled.catch(() => undefined);
    return row;
  };
}

function newRow(name: string, parentId: string | null): FolderRow {
  const now = new Date().toISOString();
  return {
    id: newLocalFolderId(),
    user_id: '',
    name,
    parent_id: parentId,
    mirror_flow_id: null,
    is_system_mirror: false,
    created_at: now,
    updated_at: now,
  };
}

function showNew({ get, set }: FoldersPorts, row: FolderRow, surface: string | null): void {
  const { folders, expandedIds } = get();
  set({
    folders: [...folders, row],
    ...(row.parent_id !== null && { expandedIds: new Set([...expandedIds, row.parent_id]) }),
    ...(surface !== null && { focusFolderId: row.id, focusFolderSurface: surface }),
    error: null,
  });
}

async function make(ports: FoldersPorts, row: FolderRow, creationRequestId?: string): Promise<FolderRow> {
  const isOurs = followAccount();
  try {
    const parentId = await (row.parent_id && cloudFolderId(row.parent_id));
    if (!pendingFolders.has(row.id)) throw new Error('Folder identity changed');
    const request = { name: row.name, parent_id: parentId, creation_request_id: creationRequestId };
    const made = await foldersBackend.create(request);
    countUsageEvent('folder_created');
    remapFavoriteId(row.id, made.id);
    if (!pendingFolders.has(row.id)) return made;
    folderChanged();
    rememberFolderId(row.id, made.id);
    const shown = ports.get().folders.find(({ id }) => id === row.id);
    replaceLocalFolder(ports, row.id, withEdits(made, shown));
    return made;
  } catch (failure) {
    dropFavoriteId(row.id);
    if (isOurs()) removeFolders(ports, [row.id]);
    throw failure;
  }
}

/** For a folder that was deleted while it was being made: the cloud removes it as soon as it is there. */
export function abandonCreation(ports: FoldersPorts, id: string, listAgain: () => Promise<void>): void {
  const creation = pendingFolders.get(id);
  pendingFolders.delete(id);
  dropFavoriteId(id);
  if (!creation) return;
  const isOurs = followAccount();
  const remove = async ({ id: madeId }: FolderRow) => {
    try {
      await (creation.session?.mutation('folders:remove', { id: madeId }) ?? foldersBackend.delete(madeId));
      if (!isOurs()) return;
      folderChanged();
      // A list may have brought it.
      removeFolders(ports, [madeId]);
    } catch (failure) {
      reportError('folders.delete', failure);
      if (isOurs()) await listAgain();
    }
  };
  // One that couldn't be made needn't be removed.
  creation.made.then(remove, () => undefined);
}
