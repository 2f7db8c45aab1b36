/**
 * Follows the backend while somebody is signed in: it tells the time of the latest change of each kind, and what is newer than the
 * store is asked for. A backend of an older version tells nothing, and is asked every two seconds what its automations did.
 */
import { fieldsOf, numberFrom } from '@/domain/unknown-value';
import { backendQuery } from '@/foundation/cloud/backend/backend-client';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { reportError } from '@/foundation/failures/report-error';
import type { CrmCursors } from '../crm-answers';
import { crmBackend, isMissingPublicFunction, setCrmMutationReceiptsEnabled } from '../crm-backend';
import { type CrmFields, type CrmPorts, cursorsOf } from '../store/crm-state';
import type { AutomationPull } from './automation-pull';
import { type ChangePull, isReady } from './change-pull';
import { applyTagChanges, readTagChanges } from './tag-changes';

const SYNC_HEAD = 'crm:syncHead';
const POLL_MS = 2_000;

/** The times of the latest changes, on the backend's clock. */
interface CrmSyncHead extends CrmCursors {
  readonly tags: number;
  readonly automations: number;
  readonly givesReceipts: boolean;
}

export interface WatchPorts extends CrmPorts {
  readonly subscribe: (listener: (state: CrmFields, before: CrmFields) => void) => () => void;
}

interface SyncParts {
  readonly fetchCrm: () => Promise<void>;
  readonly changes: ChangePull;
  readonly pollAutomationEvents: AutomationPull;
}

/** Gives the function that ends it. */
export function startCrmSyncWatch(
  ports: WatchPorts,
  { fetchCrm, changes, pollAutomationEvents }: SyncParts,
): () => void {
  const { get, set, subscribe } = ports;
  let isStopped = false;
  let latest: CrmSyncHead | undefined;
  let polling: ReturnType<typeof setInterval> | undefined;
  const tags = tagWatch(ports, fetchCrm, () => isStopped);

  const poll = (): void => {
    if (isStopped || polling !== undefined) return;
    const look = () => void pollAutomationEvents({ reloadOnSuccess: true });
    polling = setInterval(look, POLL_MS);
    look();
  };
  const endPolling = (): void => {
    clearInterval(polling);
    polling = undefined;
  };

  const take = (head: CrmSyncHead): void => {
    if (isStopped) return;
    endPolling();
    latest = head;
    setCrmMutationReceiptsEnabled(head.givesReceipts);
    if (!get().crmSyncSupported) set({ crmSyncSupported: true });
    if (isReady(get()) && isNewer(head, cursorsOf(get()))) void changes.pullCrmChanges();
    followOthers();
  };

  /** Tags and automations, which have times of their own. */
  const followOthers = (): void => {
    const state = get();
    if (!latest || !isReady(state)) return;
    tags.follow(latest.tags);
    const isPaging = state.automationEventPageCursor !== null;
    if (latest.automations > state.automationEventCursor || isPaging) void pollAutomationEvents();
  };

  const endSubscription = subscribe(({ snapshotRevision, crmSyncReady }, before) => {
    if (snapshotRevision !== before.snapshotRevision) void changes.pullCrmChanges();
    // The head may have come before the first load.
    if (crmSyncReady && !before.crmSyncReady) followOthers();
    changes.resume();
  });
  const endWatch = watchSyncHead((value) => take(readSyncHead(value)), poll, 'crm.syncWatch');
  if (!endWatch) poll();
  // The live line may take a while to open.
  crmBackend.getSyncHead().then(
    (value) => {
      if (!latest) take(readSyncHead(value));
    },
    (failure: unknown) => {
      if (isMissingPublicFunction(failure, SYNC_HEAD)) poll();
    },
  );

  return () => {
    isStopped = true;
    endWatch?.();
    endPolling();
    endSubscription();
    changes.stop();
  };
}

function isNewer(head: CrmCursors, known: CrmCursors): boolean {
  return (['leads', 'flows', 'activities', 'tasks'] as const).some((kind) => head[kind] > known[kind]);
}

function readSyncHead(value: unknown): CrmSyncHead {
  const head = fieldsOf(value);
  const time = (name: string) => numberFrom(head[`${name}Watermark`]) ?? 0;
  return {
    leads: time('leads'),
    flows: time('flows'),
    activities: time('activities'),
    tasks: time('tasks'),
    tags: time('tags'),
    automations: time('automation'),
    givesReceipts: head['mutationReceipts'] === true,
  };
}

/** Undefined, once that is reported, when there can be no live line. */
function watchSyncHead(
  onHead: (value: unknown) => void,
  onError: () => void,
  context: string,
): (() => void) | undefined {
  try {
    return watchBackendQuery(SYNC_HEAD, {}, onHead, onError);
  } catch (failure) {
    reportError(context, failure);
    return undefined;
  }
}

/** Brings changes of tags to the cards. What happened before the first head is in the cards already. */
function tagWatch({ get, set }: CrmPorts, fetchCrm: () => Promise<void>, isStopped: () => boolean) {
  let known: number | undefined;
  let latest = 0;
  let isRunning = false;

  const pull = async (after: number): Promise<number> => {
    const page = readTagChanges(await backendQuery('tags:listTagChangesSince', { after }));
    if (isStopped()) return after;
    if (!page.complete) await fetchCrm();
    else if (page.changes.length > 0) {
      const { leads } = get();
      const changed = leads.map((lead) => {
        const tags = applyTagChanges(lead.tags, page.changes);
        return tags === lead.tags ? lead : { ...lead, tags };
      });
      if (changed.some((lead, index) => lead !== leads[index])) set({ leads: changed });
    }
    return Math.max(after, page.at);
  };

  const catchUp = async (from: number): Promise<void> => {
    isRunning = true;
    try {
      let before;
      do {
        before = known ?? from;
        known = await pull(before);
      } while (!isStopped() && known > before && known < latest);
    } catch (failure) {
      // The next head tries again.
      if (!isStopped()) reportError('crm.tagChanges', failure);
    } finally {
      isRunning = false;
    }
  };

  return {
    follow(watermark: number): void {
      latest = watermark;
      if (known === undefined) known = watermark;
      else if (watermark > known && !isRunning) void catchUp(known);
    },
  };
}

/**
 * Loads everything again after a failed load, as soon as the network or the backend is back. Gives the function that ends it.
 */
export function startCrmLoadRecovery({ get, subscribe }: WatchPorts, fetchCrm: () => Promise<void>): () => void {
  let endWatch: (() => void) | undefined;
  const retry = (): void => {
    const { loadError, loading } = get();
    if (loadError !== null && !loading) void fetchCrm();
  };
  const watchWhileFailed = ({ loadError }: CrmFields): void => {
    if (loadError === null) {
      endWatch?.();
      endWatch = undefined;
    } else endWatch ??= watchSyncHead(retry, () => undefined, 'crm.loadRecovery');
  };

  retry();
  watchWhileFailed(get());
  const endSubscription = subscribe((state, before) => {
    if ((state.loadError === null) !== (before.loadError === null)) watchWhileFailed(state);
  });
  window.addEventListener('online', retry);
  return () => {
    window.removeEventListener('online', retry);
    endSubscription();
    endWatch?.();
  };
}
