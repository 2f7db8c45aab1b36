/** Loads all flows and cards, and then brings over what an older version kept on this device. */
import { followAccount } from '@/foundation/account/account-action';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import type { CrmSnapshot } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import { runLegacyCrmImportOnce } from '../legacy/legacy-local-import';
import { applyCrmSnapshot } from './answers';
import { crmErrorText } from './crm-error-text';
import type { CrmPorts } from './crm-state';

interface CrmLoading {
  /** It never fails. */
  fetchCrm(): Promise<void>;
  /** Gives what tells whether nobody has begun to load everything since. */
  followLoads(): () => boolean;
}

export function crmLoading({ get, set }: CrmPorts): CrmLoading {
  let loads = 0;
  const followLoads = () => {
    const load = loads;
    const isOurs = followAccount();
    return () => load === loads && isOurs();
  };

  /** Asks again when something was written here meanwhile, because the list may be older. */
  const listAll = async (isWanted: () => boolean): Promise<CrmSnapshot> => {
    for (;;) {
      const { snapshotRevision } = get();
      const snapshot = await crmBackend.list();
      if (get().snapshotRevision === snapshotRevision || !isWanted()) return snapshot;
    }
  };

  const fetchCrm = async (): Promise<void> => {
    loads += 1;
    const isWanted = followLoads();
    const automationEngineAvailable = crmBackend.isAutomationEngineAvailable();
    set({ loading: true, error: null, automationEngineAvailable, automationEventPollingReady: false });
    try {
      const snapshot = await listAll(isWanted);
      if (!isWanted()) return;
      const known = get().automationEventCursor;
      const cursor = automationEngineAvailable ? Math.max(known, snapshot.automationEventWatermark ?? 0) : known;
      set({
        ...applyCrmSnapshot(snapshot, { notify: false }),
        automationEventCursor: cursor,
        automationEventPageCursor: null,
        automationEventPageWatermark: cursor,
        automationEventPollingReady: automationEngineAvailable,
        loading: false,
        hydrated: true,
        loadError: null,
      });
    } catch (failure) {
      if (!isWanted()) return;
      const message = crmErrorText(failure);
      reportError('crm.fetch', failure, { message });
      set({ loading: false, hydrated: true, error: message, loadError: message });
      return;
    }
    importFromDevice().catch((failure: unknown) => reportError('crm.localImport', failure));
  };

  const importFromDevice = async (): Promise<void> => {
    const isOurs = followAccount();
    const imported = await runLegacyCrmImportOnce(getAccountLocalOwner());
    if (imported > 0 && isOurs()) await fetchCrm();
  };

  return { fetchCrm, followLoads };
}
