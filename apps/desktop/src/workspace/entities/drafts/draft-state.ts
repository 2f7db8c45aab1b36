/**
 * The one way in which stores save entities of the cloud. Each edit becomes a draft on this device before anything is sent,
 * and stays there until the server is known to hold it: through a reload, a lost line, another window, and a change by
 * somebody else.
 */
import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { isUnansweredCall } from '@/foundation/cloud/backend/backend-retry';
import { onLiveLineBack } from '@/foundation/cloud/backend/live-client';
import { registerNotificationActions, useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { transientRetry } from '@/foundation/failures/transient-retry';
import {
  type EntityDraftAdapter,
  draftAdapterOf,
  type EntityDraftOptions,
  registerDraftAdapter,
} from './draft-adapters';
import { refusalError } from './draft-failures';
import { draftKeyOf, draftKeyPrefix, entityOfDraftKey, requireDraftOwner } from './draft-key';
import type { DraftChannel, EntityFields, EntityRef } from './draft-record';
import { pendingDraftKeys, restagePending, stageEntityDraft, type TextBasis, WRITTEN_FIELDS } from './draft-staging';
import { isSendable, RETRY_ACTION, syncEntityDraft } from './draft-sync';
import { listDraftKeys, readDraftRecord } from './draft-storage';

export { flattenEntityMetadata, unflattenEntityMetadata } from './draft-merge';

/**
 * Gives the function that a store saves with. It resolves once the server holds the edit, with what `update` gave or, when
 * nothing had to be sent, with the server's fields.
 */
export function withEntityDesiredState<Args extends readonly unknown[] | [], Result>(
  type: string,
  update: (id: string, ...args: Args) => Promise<Result>,
  options: EntityDraftOptions<Args, Result>,
): (id: string, ...args: Args) => Promise<Result | EntityFields> {
  const name = `domain:${type}`;
  registerDraftAdapter(type, adapterFor(update, options));
  // A type that loads after the sign-in catches up.
  registerAccountSteps({ retry: () => retryEntityDrafts(type) });

  return async (id, ...args) => {
    if (options.enabled?.(id) === false) return update(id, ...args);
    const entity = { type, id };
    const key = draftKeyOf(entity);
    const snapshot = options.current(id);
    const patch = options.patch ? options.patch(id, args) : fieldsOf(args[0]);
    // Such as a name of blanks, which is no name.
    if (Object.keys(patch).length === 0) return snapshot.fields;
    const { rejection } = options;
    let turnedDown: UnknownRecord | undefined;
    const isRepeated = (channel?: DraftChannel) => {
      const isSame = channel?.rejection && rejection?.same(channel.rejection, args, channel);
      if (isSame) turnedDown = channel.rejection;
      return isSame === true;
    };
    const before = options.basis?.(id, args);
    const basis = before && textBasis(before, patch);
    const meta = options.kept?.(args) ?? args;
    const edit = { patch, snapshot, meta, sitting: options.sitting?.(args), basis, isRepeated };
    // Nothing may wait before this: a window that ends leaves what is being staged.
    const line = await stageEntityDraft(entity, name, edit, key);
    if (rejection && turnedDown) throw rejection.restore(id, turnedDown);
    requireDraftOwner(entity, key);
    const results = await syncEntityDraft(entity);
    endOfferWhenSaved();
    // The channel took the edit from this very call, so its result is the call's.
    if (results.has(line)) return results.get(line) as Result | EntityFields;
    const waiting = (await readDraftRecord(key)).channels[line];
    if (rejection && waiting?.rejection) throw rejection.restore(id, waiting.rejection);
    if (waiting?.refused) throw refusalError(key, line, waiting.refused);
    const found = await options.read(id);
    requireDraftOwner(entity, key);
    options.take?.(id, found);
    return found.fields;
  };
}

function textBasis(before: EntityFields, patch: EntityFields): TextBasis {
  const written = WRITTEN_FIELDS.filter((field) => Object.hasOwn(patch, field));
  return Object.fromEntries(written.map((field) => [field, [before[field]]]));
}

/**
 * Makes the adapter by which a draft reads and writes its entity. The draft keeps a call's arguments, so they keep
 * their types.
 */
function adapterFor<Args extends readonly unknown[], Result>(
  update: (id: string, ...args: Args) => Promise<Result>,
  options: EntityDraftOptions<Args, Result>,
): EntityDraftAdapter {
  const { acknowledge, confirmed, current, read, rejection } = options;
  const { take, takeField, isCounted, isLatestRight, isRefusal, rejected, onConflict } = options;
  return {
    current,
    read,
    async write(id, { patch, meta, remote, id: operationId }) {
      const args = options.arguments
        ? options.arguments(patch, meta as Args, remote, operationId)
        : ([patch, ...meta.slice(1)] as readonly unknown[] as Args);
      return update(id, ...args);
    },
    async confirm(id, write, result) {
      if (acknowledge) return acknowledge(id, write.id);
      return confirmed ? confirmed(id, result as Result) : current(id);
    },
    ...(take && { take }),
    ...(takeField && { takeField }),
    ...(isCounted && { isCounted }),
    ...(isLatestRight && { isLatestRight }),
    ...(isRefusal && { isRefusal }),
    ...(rejected && { rejected }),
    ...(rejection && { rejection }),
    ...(onConflict && { onConflict }),
  };
}

/** Sends all that was left unsent, of one type or of all. Every entity is tried before the first failure is told. */
export async function retryEntityDrafts(only?: string): Promise<void> {
  if (typeof indexedDB === 'undefined') return;
  const failures: unknown[] = [];
  const prefix = draftKeyPrefix();
  const keys = new Set([...(await listDraftKeys(prefix)), ...pendingDraftKeys(prefix)]).values();
  const sendNext = async () => {
    for (const key of keys) {
      const entity = entityOfDraftKey(key);
      if (only !== undefined && entity.type !== only) continue;
      try {
        if (await isWaiting(entity, key)) await resume(entity);
      } catch (failure) {
        failures.push(failure);
      }
    }
  };
  await Promise.all(Array.from({ length: RETRIED_AT_ONCE }, sendNext));
  if (failures.length > 0) throw failures[0];
}

/** On a slow line, one after the other would take minutes after a day without a network. */
const RETRIED_AT_ONCE = 4;

async function isWaiting({ type }: EntityRef, key: string): Promise<boolean> {
  const { channels } = await readDraftRecord(key);
  return (
    pendingDraftKeys(key).length > 0 ||
    Object.entries(channels).some(
      ([name, channel]) => isSendable(channel) && (name.startsWith('property:') || draftAdapterOf(type) !== undefined),
    )
  );
}

async function resume(entity: EntityRef): Promise<void> {
  await restagePending(entity);
  await syncEntityDraft(entity);
  endOfferWhenSaved();
}

/** Marks the notifications that offer to save again as read once nothing is left for that. Nobody waits for it. */
function endOfferWhenSaved(): void {
  const { items, markIdsRead } = useNotificationsStore.getState();
  const offers = items.filter(({ actionId, read }) => actionId === RETRY_ACTION && !read).map(({ id }) => id);
  if (offers.length === 0) return;
  const look = async () => {
    const prefix = draftKeyPrefix();
    for (const key of await listDraftKeys(prefix)) {
      if (await isWaiting(entityOfDraftKey(key), key)) return;
    }
    if (pendingDraftKeys(prefix).length === 0) markIdsRead(offers);
  };
  look().catch((failure: unknown) => logErrorOnly('entity.desired.offer', failure));
}

/** A network that has just come back often takes a few more seconds, and nobody else tries later. */
function sendAgain(signal?: AbortSignal): void {
  transientRetry(() => retryEntityDrafts(), { signal, alsoRepeat: isUnansweredCall }).catch((error: unknown) => {
    if (!signal?.aborted) reportError('entity.desired.retry', error);
  });
}

registerAccountSteps({
  start() {
    const end = new AbortController();
    const { signal } = end;
    const send = () => sendAgain(signal);
    window.addEventListener('online', send, { signal });
    // The cloud may have been out of reach with the network there all the time.
    signal.addEventListener('abort', onLiveLineBack(send));
    return () => end.abort();
  },
});

// The notifications that tell what couldn't be saved offer it.
registerNotificationActions((actionId) =>
  actionId === RETRY_ACTION ? { labelKey: 'draftState.retry', run: () => sendAgain() } : undefined,
);
