/**
 * What the cloud hasn't taken of an account's favourites yet. It lies on this device and outlives the page; all windows add to it
 * and take out what they have sent, so it is read anew for every change.
 */
import {
  applyFavoriteOpsLocally,
  type FavoriteOp,
  idsOfFavoriteOp,
  isFavoriteId,
  readFavoriteOps,
  withFavoriteId,
  withoutFavorites,
} from './favorite-ops';
import { isLocalFolderId } from './folder-ids';
import { textsOf } from '@/domain/unknown-value';
import { loadFavoriteFolderIds, readScoped, writeScoped } from './folder-prefs';

export const FAVORITES_PENDING_KEY = 'quenvarlis-favorites-pending-v1';
export const FAVORITES_UNSYNCED_KEY = 'quenvarlis-favorites-unsynced-v1';
export const FAVORITES_MIGRATED_KEY = 'quenvarlis-favorites-migrated-v1';

const MOST_FAVORITES = 500;

type Ops = readonly FavoriteOp[];
type Ids = readonly string[];

/** Whose queue names a folder that is still being made. */
const ownersOfLocalFolders = new Map<string, string>();

export function queuedFavoriteOps(owner: string): Ops {
  return readFavoriteOps(readScoped(FAVORITES_PENDING_KEY, owner));
}

/** False when storage refuses. */
function saveQueue(owner: string, ops: Ops): boolean {
  return writeScoped(FAVORITES_PENDING_KEY, ops, owner);
}

export function queueFavoriteOps(owner: string, ops: Ops): void {
  for (const id of ops.flatMap(idsOfFavoriteOp)) if (isLocalFolderId(id)) ownersOfLocalFolders.set(id, owner);
  const affecting = ops.filter(({ type }) => type === 'remove' || type === 'replace');
  if (affecting.length > 0) saveUnsynced(owner, applyFavoriteOpsLocally(unsyncedFavorites(owner), affecting));
  saveQueue(owner, [...queuedFavoriteOps(owner), ...ops]);
}

/** Another window may have taken them out already, and what stands there now is not theirs. False when storage refuses. */
export function dequeueFavoriteOps(owner: string, done: Ops): boolean {
  const queue = queuedFavoriteOps(owner);
  const others = queue.findIndex((op, place) => JSON.stringify(op) !== JSON.stringify(done[place]));
  return saveQueue(owner, others < 0 ? [] : queue.slice(others));
}

/** The list as the person is to see it. */
export function shownFavorites(owner: string, serverIds: Ids): Ids {
  const unsynced: FavoriteOp = { type: 'merge', ids: unsyncedFavorites(owner) };
  return applyFavoriteOpsLocally(serverIds, [unsynced, ...queuedFavoriteOps(owner)]);
}

// Favourites that the cloud refused to take over, to be offered again

function unsyncedFavorites(owner: string): Ids {
  return textsOf(readScoped(FAVORITES_UNSYNCED_KEY, owner)).filter(isFavoriteId);
}

function saveUnsynced(owner: string, ids: Ids): void {
  writeScoped(FAVORITES_UNSYNCED_KEY, ids, owner);
}

export function keepUnsyncedFavorites(owner: string, ids: Ids): void {
  saveUnsynced(owner, [...new Set([...unsyncedFavorites(owner), ...ids])]);
}

/** Queues those that the cloud still lacks, unless there are too many for it. */
export function offerUnsyncedFavorites(owner: string, serverIds: Ids): void {
  const stored = unsyncedFavorites(owner);
  if (stored.length === 0) return;
  const ids = stored.filter((id) => !serverIds.includes(id));
  const queue = queuedFavoriteOps(owner);
  const isTooMuch = serverIds.length + ids.length > MOST_FAVORITES || queue.some(({ type }) => type === 'merge');
  if (ids.length > 0 && isTooMuch) return;
  if (ids.length > 0) saveQueue(owner, [...queue, { type: 'merge', ids }]);
  saveUnsynced(owner, []);
}

// Folders that are still being made

/** Gives whose queue named the folder. */
export function renameInQueue(localId: string, serverId: string): string | undefined {
  return changeQueueOf(localId, (ops) => ops.map((op) => withFavoriteId(op, localId, serverId)));
}

/** Gives whose queue named the folder. */
export function dropFromQueue(localId: string): string | undefined {
  return changeQueueOf(localId, (ops) => withoutFavorites(ops, (id) => id === localId));
}

function changeQueueOf(localId: string, change: (ops: Ops) => Ops): string | undefined {
  const owner = ownersOfLocalFolders.get(localId);
  if (owner === undefined) return undefined;
  ownersOfLocalFolders.delete(localId);
  saveQueue(owner, change(queuedFavoriteOps(owner)));
  return owner;
}

/**
 * Puts the queue in order at a start: folders that an earlier page was making are gone, and an account whose favourites lay on this
 * device alone hands them over, once.
 */
export function prepareQueue(owner: string): void {
  const isGone = (id: string) => isLocalFolderId(id) && !ownersOfLocalFolders.has(id);
  const queue = withoutFavorites(queuedFavoriteOps(owner), isGone);
  const isHandedOver = readScoped(FAVORITES_MIGRATED_KEY, owner) === 1;
  const ids = isHandedOver ? [] : loadFavoriteFolderIds(owner).filter(isFavoriteId);
  const isSaved = saveQueue(owner, ids.length > 0 ? [{ type: 'merge', ids }, ...queue] : queue);
  if (isSaved) writeScoped(FAVORITES_MIGRATED_KEY, 1, owner);
}
