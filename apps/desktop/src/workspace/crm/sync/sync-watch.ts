/**
 * Follows the backend while somebody is signed in: it tells the time of the latest change of each kind, and what is newer than the
 * store is asked for. A backend of an older version tells nothing, and is asked every two seconds what its automations did.
 */
import type { CrmCursors } from '../crm-answers';
import { crmBackend, isMissingPublicFunction, setCrmMutationReceiptsEnabled } from '../crm-backend';
import { cursorsOf, type SubscribedCrmPorts } from '../store/crm-state';
import type { AutomationPull } from './automation-pull';
import { type ChangePull, isReady } from './change-pull';
import { type CrmSyncHead, readSyncHead, SYNC_HEAD, watchSyncHead } from './sync-head';
import { tagWatch } from './tag-watch';

const POLL_MS = 2_000;

interface SyncParts {
  readonly fetchCrm: () => Promise<void>;
  readonly changes: ChangePull;
  readonly pollAutomationEvents: AutomationPull;
}

/** Gives the function that ends it. */
export function startCrmSyncWatch(
  ports: SubscribedCrmPorts,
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
  const endWatch = watchSyncHead(take, poll, 'crm.syncWatch');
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
