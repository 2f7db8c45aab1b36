/**
 * Keeps the favourites of the signed-in person in step with the cloud, which owns their list. What a person changes is shown at once
 * and waits in the queue of this device until the cloud has taken it, or refused it for good.
 */
import { ConvexError } from 'convex/values';
import { fieldsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { isBackendDocumentsEnabled } from '@/foundation/cloud/backend/backend-areas';
import { type BackendSession, captureBackendMutationSession } from '@/foundation/cloud/backend/backend-client';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { plainText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/foundation/i18n/translate';
import { isFunctionMissing } from '../notes/cloud-lists';
import { type FavoriteOp, idsOfFavoriteOp, isFavoriteId, readFavoriteOps } from './favorite-ops';
import {
  dequeueFavoriteOps,
  dropFromQueue,
  keepUnsyncedFavorites,
  offerUnsyncedFavorites,
  prepareQueue,
  queuedFavoriteOps,
  queueFavoriteOps,
  renameInQueue,
  shownFavorites,
} from './favorites-queue';
import { isLocalFolderId } from './folder-ids';
import { textsOf } from './folder-order';
import { saveFavoriteFolderIds } from './folder-prefs';

export const FAVORITES_FLUSH_TIMEOUT_MS = 60_000;

const MOST_AT_ONCE = 200;
const CONTEXT = 'favorites.sync';

type Ids = readonly string[];

/** From one start to the next stop. */
interface Sync {
  readonly owner: string;
  /** Null until the cloud has told them. */
  serverIds: Ids | null;
  /** True once the list comes by itself at every change. */
  isLive: boolean;
  isOfflineTold: boolean;
  isWatchFailureTold: boolean;
}

let sync: Sync | null = null;
let stopWatch: () => void = () => undefined;
let showFavorites: (ids: Ids) => void = () => undefined;

/** For the store that shows the favourites. */
export function registerFavoritesSink(sink: (ids: Ids) => void): void {
  showFavorites = sink;
}

export function startFavoritesSync(owner: string | null): void {
  stopFavoritesSync();
  if (owner === null || !isBackendDocumentsEnabled()) return;
  const begun: Sync = { owner, serverIds: null, isLive: false, isOfflineTold: false, isWatchFailureTold: false };
  sync = begun;
  prepareQueue(owner);
  window.addEventListener('online', flushQuietly);
  const onFailure = (failure: unknown) => {
    if (sync !== begun || begun.isWatchFailureTold) return;
    begun.isWatchFailureTold = true;
    reportError(CONTEXT, failure, { message: translateNow('favorites.syncFailed') });
  };
  try {
    const onList = (list: unknown) => sync === begun && takeLiveList(begun, textsOf(list));
    stopWatch = watchBackendQuery('userPreferences:favorites', {}, onList, onFailure);
  } catch (failure) {
    onFailure(failure);
  }
  flushQuietly();
}

export function stopFavoritesSync(): void {
  stopWatch();
  stopWatch = () => undefined;
  window.removeEventListener('online', flushQuietly);
  sync = null;
}

registerAccountSteps({
  start(owner) {
    startFavoritesSync(owner);
    return stopFavoritesSync;
  },
});

function takeLiveList(begun: Sync, ids: Ids): void {
  begun.isLive = true;
  begun.isWatchFailureTold = false;
  begun.serverIds = ids;
  offerUnsyncedFavorites(begun.owner, ids);
  publish(begun);
  flushQuietly();
}

/** For a list that the cloud told elsewhere, as with the answer to an action. */
export function receiveServerFavorites(list: unknown): void {
  if (!sync || sync.isLive) return;
  sync.serverIds = textsOf(list).filter(isFavoriteId);
  publish(sync);
}

function publish({ owner, serverIds }: Sync): void {
  if (!serverIds || !isAccountLocalOwner(owner)) return;
  const shown = shownFavorites(owner, serverIds);
  saveFavoriteFolderIds(shown, owner);
  showFavorites(shown);
}

// Changes made here

/** The caller shows their effect by itself. */
export function enqueueFavoriteOps(ops: readonly FavoriteOp[]): void {
  const owner = sync?.owner ?? getAccountLocalOwner();
  const valid = readFavoriteOps(ops);
  if (owner === null || valid.length === 0) return;
  queueFavoriteOps(owner, valid);
  flushQuietly();
}

/** A folder that was still being made has its own id now. */
export function remapFavoriteId(localId: string, serverId: string): void {
  if (renameInQueue(localId, serverId) === sync?.owner) flushQuietly();
}

/** A folder that was still being made won't come. */
export function dropFavoriteId(localId: string): void {
  if (dropFromQueue(localId) === sync?.owner) flushQuietly();
}

// Sending

interface Flush {
  isRunning: boolean;
  isWanted: boolean;
  /** How many changes of a refused batch have yet to go out one at a time, so that only the bad one is lost. */
  alone: number;
  isRefusalTold: boolean;
}

const flushes = new Map<string, Flush>();

const flushQuietly = () => void flushFavorites();

/** Sends the queue up to the first folder that is still being made. What fails is told, and stays queued. */
export async function flushFavorites(): Promise<void> {
  const owner = sync?.owner;
  if (owner === undefined) return;
  const flush = flushes.get(owner) ?? { isRunning: false, isWanted: false, alone: 0, isRefusalTold: false };
  flushes.set(owner, flush);
  flush.isWanted = true;
  if (flush.isRunning) return;
  flush.isRunning = true;
  while (flush.isWanted && sync?.owner === owner) {
    flush.isWanted = false;
    if (await sendBatch(sync, flush)) flush.isWanted = true;
  }
  flush.isRunning = false;
}

/** True when more is to be sent at once. */
async function sendBatch(begun: Sync, flush: Flush): Promise<boolean> {
  const { owner } = begun;
  const queue = queuedFavoriteOps(owner);
  if (queue.length === 0) flush.alone = 0;
  const waiting = queue.findIndex((op) => idsOfFavoriteOp(op).some(isLocalFolderId));
  const batch = queue.slice(0, waiting < 0 ? undefined : waiting).slice(0, flush.alone > 0 ? 1 : MOST_AT_ONCE);
  const session = captureBackendMutationSession();
  if (batch.length === 0 || session?.ownerId !== owner) return false;
  try {
    const { favoriteIds } = fieldsOf(await applyOps(session, batch));
    dequeueFavoriteOps(owner, batch);
    flush.alone = Math.max(0, flush.alone - 1);
    if (sync !== begun) return false;
    begun.isOfflineTold = false;
    if (Array.isArray(favoriteIds)) receiveServerFavorites(favoriteIds);
    return true;
  } catch (failure) {
    return batchFailed(begun, flush, batch, failure);
  }
}

class FavoritesTimeoutError extends Error {
  constructor() {
    super('Favorites sync request timed out');
  }
}

function applyOps({ mutation }: BackendSession, ops: readonly FavoriteOp[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new FavoritesTimeoutError()), FAVORITES_FLUSH_TIMEOUT_MS);
    mutation('userPreferences:applyFavoriteOps', { ops })
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

/** True when more is to be sent at once. */
function batchFailed(begun: Sync, flush: Flush, batch: readonly FavoriteOp[], failure: unknown): boolean {
  const isCurrent = sync === begun;
  const message = plainText(failure);
  const [only] = batch;
  if (isFunctionMissing(failure)) {
    const input = {
      message: translateNow('favorites.syncFailed'),
      detail: message,
      context: CONTEXT,
      source: 'network',
    };
    if (isCurrent) useNotificationsStore.getState().pushLog(input, 'warning');
    return false;
  }
  if (!(failure instanceof ConvexError) && !message.includes('ArgumentValidationError')) {
    if (isCurrent && !begun.isOfflineTold) {
      begun.isOfflineTold = true;
      const isOffline = /Failed to fetch|NetworkError|fetch failed/i.test(message);
      const text = translateNow(isOffline ? 'favorites.syncOffline' : 'favorites.syncFailed');
      reportError(CONTEXT, failure, { message: text });
    }
    return isCurrent && failure instanceof FavoritesTimeoutError;
  }
  if (batch.length > 1 || !only) {
    flush.alone = batch.length;
    flush.isRefusalTold = false;
    return true;
  }
  dequeueFavoriteOps(begun.owner, batch);
  const { serverIds } = begun;
  if (only.type === 'merge')
    keepUnsyncedFavorites(
      begun.owner,
      only.ids.filter((id) => !serverIds?.includes(id)),
    );
  if (isCurrent) publish(begun);
  const isTold = only.type !== 'merge' && flush.alone > 0 && flush.isRefusalTold;
  if (!isTold) {
    const message = translateNow(only.type === 'merge' ? 'favorites.mergeRejected' : 'favorites.syncFailed');
    reportError(CONTEXT, failure, { message });
  }
  flush.isRefusalTold ||= only.type !== 'merge';
  flush.alone = Math.max(0, flush.alone - 1);
  return true;
}
