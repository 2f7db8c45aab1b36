/**
 * Renames, moves and deletes folders. New names and places are shown at once, and taken back when the cloud refuses. A folder that is
 * still being made is changed there as soon as it exists.
 */
import { runAccountAction } from '@/foundation/account/account-action';
import { abandonCreation } from './folder-creation';
import { editInTurn, editsToSettle, hasEdits, settleEdits } from './folder-edits';
import { isLocalFolderId, resolveFolderIdSync } from './folder-ids';
import { validateFolderMove } from './folder-move';
import { getDescendantIds } from './folder-tree';
import { type FolderPatch, type FolderRow, foldersBackend } from './folders-backend';
import { folderChanged, type FoldersPorts, removeFolders } from './folders-state';
import { cloudFolderId, resolveFolderCanonicalId } from './pending-folders';
import { toUnifiedFolder } from './unified-notes-folders';

export function folderChanges(ports: FoldersPorts, listAgain: () => Promise<void>) {
  const { get, set } = ports;
  const shownFolder = (id: string) => get().folders.find((row) => row.id === resolveFolderIdSync(id));
  const show = (row: FolderRow) => set({ folders: get().folders.map((one) => (one.id === row.id ? row : one)) });

  const change = (id: string, patch: FolderPatch, isOurs: () => boolean): Promise<void> => {
    const send = async () => {
      const cloudId = await resolveFolderCanonicalId(id);
      const parentId = patch.parent_id && (await cloudFolderId(patch.parent_id));
      // Without an id of its own the folder couldn't be made, and the person knows of that.
      if (!isOurs() || isLocalFolderId(cloudId)) return;
      const changed = await foldersBackend.update(cloudId, { ...patch, parent_id: parentId });
      if (!isOurs()) return;
      folderChanged();
      settleEdits(changed);
    };
    const before = shownFolder(id);
    if (!before) return send();
    show({ ...before, ...patch, ...(patch.parent_id && { parent_id: resolveFolderIdSync(patch.parent_id) }) });
    return editInTurn(before, send, (settled) => {
      if (!isOurs()) return;
      if (shownFolder(id)) show(settled);
      // It went with the folder into which it was to be moved, and may not have got there.
      else if (!isLocalFolderId(settled.id)) void listAgain();
    });
  };

  return {
    renameFolder: (id: string, name: string): Promise<void> =>
      runAccountAction('folders.rename', (isOurs) => change(id, { name }, isOurs), set),
    updateFolder: (id: string, patch: FolderPatch): Promise<void> =>
      runAccountAction('folders.update', (isOurs) => change(id, patch, isOurs), set),
    /** Null is the top level. */
    moveFolder: (id: string, parentId: string | null): Promise<void> =>
      runAccountAction(
        'folders.move',
        async (isOurs) => {
          const folder = shownFolder(id);
          if (!folder) throw new Error('Folder not found');
          const target = parentId && resolveFolderIdSync(parentId);
          const reason = validateFolderMove(get().folders.map(toUnifiedFolder), folder.id, target);
          if (reason === 'already-child') return;
          if (reason) throw new Error(`Invalid folder move: ${reason}`);
          await change(id, { name: folder.name, parent_id: target }, isOurs);
        },
        set,
      ),
    /** Into the archive, with all that is in it. */
    deleteFolder: (id: string): Promise<void> =>
      runAccountAction(
        'folders.delete',
        async (isOurs) => {
          const known = resolveFolderIdSync(id);
          if (!isLocalFolderId(known)) {
            // What the person has just moved out of it must not go along.
            await editsToSettle();
            if (!isOurs()) return;
            await foldersBackend.delete(known);
            if (!isOurs()) return;
            folderChanged();
          }
          const gone = getDescendantIds(get().folders, known);
          removeFolders(ports, gone);
          for (const localId of gone.filter(isLocalFolderId)) abandonCreation(ports, localId, listAgain);
          // A folder that was moved out while the cloud deleted went along there.
          if (hasEdits()) await listAgain();
        },
        set,
      ),
  };
}
