/**
 * The person's work in the background: one list of processes a window, the dock that shows what runs now, and the queue of long
 * runs. Features start processes with `registerProcess`, or with `start` where they need no place in the dock.
 */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { isBackendProcessesEnabled } from '@/foundation/cloud/backend/backend-areas';
import { isProcessNotification } from '@/foundation/failures/notification-items';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { processDock } from './dock';
import { followOtherWindows } from './other-windows';
import { DEFAULT_MAX_CONCURRENCY, NO_PROCESSES, type ProcessesFields, type ProcessesPorts } from './processes-state';
import { processRecords } from './records';
import { isProcessRemoteSyncOn, remoteProcesses } from './remote';
import { runQueue } from './run-queue';
import { loadLocalProcesses, setProcessStorageIdentity } from './storage';

type ProcessesState = ProcessesFields & ReturnType<typeof processesActions>;

export const useProcessesStore = create<ProcessesState>()((set, get) => ({
  ...NO_PROCESSES,
  maxConcurrency: DEFAULT_MAX_CONCURRENCY,
  ...processesActions({ set, get }),
}));

function processesActions(ports: ProcessesPorts) {
  const { get, set } = ports;
  const remote = remoteProcesses(ports);

  return {
    ...processRecords(ports),
    ...processDock(ports),
    ...runQueue(ports),
    ...remote,

    /** Reads the list anew, as after a restart: what this client was running counts as interrupted. */
    hydrate(): void {
      set({ localProcesses: loadLocalProcesses() });
      if (isProcessRemoteSyncOn()) void remote.syncFromServer();
    },
    switchIdentity(accountId: string | null): void {
      const identity = accountId?.trim() || null;
      if (identity === get().processIdentity) return;
      remote.setRemoteSync(false);
      setProcessStorageIdentity(identity);
      set({ ...NO_PROCESSES, processIdentity: identity, localProcesses: loadLocalProcesses() });
      const { items } = useNotificationsStore.getState();
      useNotificationsStore.setState({ items: items.filter((item) => !isProcessNotification(item)) });
    },
  };
}

useProcessesStore.subscribe((state, before) => {
  if (state.localProcesses !== before.localProcesses) state.followProcesses(before);
});
followOtherWindows({ get: useProcessesStore.getState, set: useProcessesStore.setState });

const EXPIRE_EVERY_MS = 30_000;

const followAccount = (owner: string | null) => useProcessesStore.getState().switchIdentity(owner);

registerAccountSteps({
  reset: followAccount,
  // A page that loads this module after the sign-in has no account before to forget.
  recall: followAccount,
  start() {
    const { setRemoteSync, expireStaleQueuedDictations } = useProcessesStore.getState();
    setRemoteSync(isBackendProcessesEnabled());
    const timer = setInterval(expireStaleQueuedDictations, EXPIRE_EVERY_MS);
    return () => {
      clearInterval(timer);
      setRemoteSync(false);
    };
  },
});
