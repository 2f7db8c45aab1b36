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
import { accountRecord, accountText } from '@/foundation/account/account-record';
import { loadFavoriteFolderIds } from './folder-prefs';

const FAVORITES_PENDING_KEY = 'quenvarlis-favorites-pending-v1';
const FAVORITES_UNSYNCED_KEY = 'quenvarlis-favorites-unsynced-v1';
const FAVORITES_MIGRATED_KEY = 'quenvarlis-favorites-migrated-v1';

const MOST_FAVORITES = 500;

type Ops = readonly FavoriteOp[];
type Ids = readonly string[];

const queues = accountRecord({ key: FAVORITES_PENDING_KEY, read: readFavoriteOps });
/** Favourites that the cloud refused to take over, to be offered again. */
const unsynced = accountRecord({
  key: FAVORITES_UNSYNCED_KEY,
  read: (stored): Ids => textsOf(stored).filter(isFavoriteId),
});
/** "1" once an account has handed over what lay on this device alone. */
const handedOver = accountText({ key: FAVORITES_MIGRATED_KEY, read: (mark) => mark });

/** Whose queue names a folder that is still being made. */
const ownersOfLocalFolders = new Map<string, string>();

export function queuedFavoriteOps(owner: string): Ops {
  return queues.get(owner);
}

export function queueFavoriteOps(owner: string, ops: Ops): void {
  for (const id of ops.flatMap(idsOfFavoriteOp)) if (isLocalFolderId(id)) ownersOfLocalFolders.set(id, owner);
  const affecting = ops.filter(({ type }) => type === 'remove' || type === 'replace');
  if (affecting.length > 0) unsynced.set(applyFavoriteOpsLocally(unsynced.get(owner), affecting), owner);
  queues.set([...queuedFavoriteOps(owner), ...ops], owner);
}

/** Removes the changes that were sent, unless another window has removed them already. */
export function dequeueFavoriteOps(owner: string, done: Ops): void {
  const queue = queuedFavoriteOps(owner);
  const others = queue.findIndex((op, place) => JSON.stringify(op) !== JSON.stringify(done[place]));
  queues.set(others < 0 ? [] : queue.slice(others), owner);
}

/** The list as the person is to see it. */
export function shownFavorites(owner: string, serverIds: Ids): Ids {
  const left: FavoriteOp = { type: 'merge', ids: unsynced.get(owner) };
  return applyFavoriteOpsLocally(serverIds, [left, ...queuedFavoriteOps(owner)]);
}

export function keepUnsyncedFavorites(owner: string, ids: Ids): void {
  unsynced.set([...new Set([...unsynced.get(owner), ...ids])], owner);
}

/** Queues those that the cloud still lacks, unless there are too many for it. */
export function offerUnsyncedFavorites(owner: string, serverIds: Ids): void {
  const stored = unsynced.get(owner);
  if (stored.length === 0) return;
  const ids = stored.filter((id) => !serverIds.includes(id));
  const queue = queuedFavoriteOps(owner);
  const isTooMuch = serverIds.length + ids.length > MOST_FAVORITES || queue.some(({ type }) => type === 'merge');
  if (ids.length > 0 && isTooMuch) return;
  if (ids.length > 0) queues.set([...queue, { type: 'merge', ids }], owner);
  unsynced.set([], owner);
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
  queues.set(change(queuedFavoriteOps(owner)), owner);
  return owner;
}

/**
 * Puts the queue in order at a start: folders that an earlier page was making are gone, and an account whose favourites lay on this
 * device alone hands them over, once.
 */
export function prepareQueue(owner: string): void {
  const isGone = (id: string) => isLocalFolderId(id) && !ownersOfLocalFolders.has(id);
  const queue = withoutFavorites(queuedFavoriteOps(owner), isGone);
  const ids = handedOver.get(owner) === '1' ? [] : loadFavoriteFolderIds(owner).filter(isFavoriteId);
  const isStored = queues.set(ids.length > 0 ? [{ type: 'merge', ids }, ...queue] : queue, owner);
  if (isStored) handedOver.set('1', owner);
}
