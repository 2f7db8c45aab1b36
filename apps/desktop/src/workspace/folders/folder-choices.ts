/** What a person chooses about their folders without changing any: which one is open, their order, and the favourites. */
import { enqueueFavoriteOps } from './favorites-sync';
import type { FavoriteOp } from './favorite-ops';
import { isLocalFolderId, resolveFolderIdSync } from './folder-ids';
import { type Edge, orderBelow, parentKeyOf, reorderSiblings, sortSiblings } from './folder-order';
import { getAncestorIds } from './folder-tree';
import { type FoldersPorts, setFolderOrder } from './folders-state';
import { pendingFolders } from './pending-folders';

export function folderChoices(ports: FoldersPorts) {
  const { get, set } = ports;
  const isBelow = (parentId: string | null) => (row: { readonly parent_id: string | null }) =>
    parentKeyOf(row.parent_id) === parentKeyOf(parentId);

  /** Puts the folders of one parent in order. Ids of other folders are left out. */
  const setSiblingOrder = (parentId: string | null, ids: readonly string[]): void => {
    const parent = parentId && resolveFolderIdSync(parentId);
    const siblings = new Set(
      get()
        .folders.filter(isBelow(parent))
        .map(({ id }) => id),
    );
    const ordered = ids.map(resolveFolderIdSync).filter((id) => siblings.has(id));
    if (ordered.length > 0) setFolderOrder(ports, { ...get().folderOrder, [parentKeyOf(parent)]: ordered });
  };

  return {
    setSiblingOrder,
    /** Moves a folder beside one that has the same parent. */
    reorderFolders(id: string, targetId: string, edge?: Edge): void {
      const { folders, folderOrder } = get();
      const [folder, target] = [id, targetId].map((one) => folders.find((row) => row.id === resolveFolderIdSync(one)));
      if (!folder || !target || !isBelow(folder.parent_id)(target)) return;
      const siblings = sortSiblings(
        folders.filter(isBelow(folder.parent_id)),
        orderBelow(folderOrder, folder.parent_id),
      );
      const ids = siblings.map((row) => row.id);
      setSiblingOrder(folder.parent_id, reorderSiblings(ids, folder.id, target.id, edge));
    },

    /** Null shows all notes. */
    selectFolder: (id: string | null) => set({ selectedFolderId: id && resolveFolderIdSync(id) }),
    toggleExpand(id: string): void {
      const folder = resolveFolderIdSync(id);
      const expandedIds = new Set(get().expandedIds);
      if (!expandedIds.delete(folder)) expandedIds.add(folder);
      set({ expandedIds });
    },
    collapseAll: () => set({ expandedIds: new Set() }),
    expandAll: (ids: Iterable<string>) => set({ expandedIds: new Set(Array.from(ids, resolveFolderIdSync)) }),

    /** Opens the folder's name for writing, wherever it lies in the tree. */
    requestFolderRename(id: string): void {
      const { folders, expandedIds } = get();
      const folder = resolveFolderIdSync(id);
      set({
        expandedIds: new Set([...expandedIds, ...getAncestorIds(folders, folder)]),
        focusFolderId: folder,
        focusFolderSurface: 'rail',
      });
    },
    clearFocusFolder: () => set({ focusFolderId: null, focusFolderSurface: null }),

    /** Takes a folder's id, or that of `favoriteEntityId` for anything else. */
    toggleFavoriteItem(id: string): void {
      const item = resolveFolderIdSync(id);
      // A folder that couldn't be made is no favourite.
      if (isLocalFolderId(item) && !pendingFolders.has(item)) return;
      const { favoriteIds } = get();
      const isFavorite = favoriteIds.includes(item);
      set({ favoriteIds: isFavorite ? favoriteIds.filter((one) => one !== item) : [...favoriteIds, item] });
      enqueueFavoriteOps([{ type: isFavorite ? 'remove' : 'add', id: item }]);
    },
    reorderFavorites(id: string, targetId: string, edge?: Edge): void {
      const { favoriteIds: before } = get();
      const item = resolveFolderIdSync(id);
      const favoriteIds = reorderSiblings(before, item, resolveFolderIdSync(targetId), edge);
      if (favoriteIds.every((one, place) => one === before[place])) return;
      set({ favoriteIds });
      enqueueFavoriteOps([moveTo(favoriteIds, item)]);
    },
  };
}

/** Says a favourite's place by its neighbour, which means the same on a device with other favourites. */
function moveTo(favorites: readonly string[], id: string): FavoriteOp {
  const place = favorites.indexOf(id);
  const [before, after] = [favorites[place - 1], favorites[place + 1]];
  return before === undefined
    ? { type: 'move', id, targetId: after ?? id, edge: 'before' }
    : { type: 'move', id, targetId: before, edge: 'after' };
}
