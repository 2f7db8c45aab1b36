/**
 * The boards of the signed-in person, with their cards and all that happened to these. Every change of one goes through an action
 * of this store; what other devices change comes by itself, once `fetchCrm` was called.
 */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { isBackendCrmEnabled } from '@/foundation/cloud/backend/backend-areas';
import type { CrmLead } from './flow-records';
import { activityActions } from './store/activity-actions';
import { cardActions } from './store/card-actions';
import { cardEdits } from './store/card-edits';
import { cardPlaces } from './store/card-places';
import { type CrmFields, crmRestores, emptyCrm, findCard } from './store/crm-state';
import { forgetFailedRuns } from './store/failed-runs';
import { flowActions } from './store/flow-actions';
import { crmLoading } from './store/loading';
import { navigationActions } from './store/navigation-actions';
import { cloudCrm } from './store/unsent-cards';
import { crmWrites } from './store/writes';
import { automationPull } from './sync/automation-pull';
import { changePull, isReady } from './sync/change-pull';
import { startCrmLoadRecovery } from './sync/load-recovery';
import { startCrmSyncWatch } from './sync/sync-watch';

const ports = cloudCrm({
  get: () => useCrmStore.getState(),
  set: (change) => useCrmStore.setState(change),
  subscribe: (listener) => useCrmStore.subscribe(listener),
});

/** A card as the person sees it, with changes that aren't sent yet. */
const shown = (cardId: string): CrmLead | undefined => {
  const { leads, archivedLeads }: CrmFields = useCrmStore.getState();
  return findCard(cardId, leads, archivedLeads);
};

const { fetchCrm, followLoads } = crmLoading(ports);
const changes = changePull(ports, fetchCrm);
const pollAutomationEvents = automationPull(ports, followLoads);
const loadChanges = () => (isReady(ports.get()) ? changes.pullCrmChanges() : fetchCrm());
const writes = crmWrites(ports, loadChanges);

const actions = {
  fetchCrm,
  syncChangedCards: changes.syncChangedCards,
  refreshAutomationEvents: (): Promise<void> =>
    pollAutomationEvents({ reloadOnSuccess: !ports.get().crmSyncSupported }),
  ...navigationActions(ports),
  ...flowActions(ports, writes),
  ...cardActions(ports, writes),
  ...cardPlaces(ports, shown, writes),
  ...cardEdits({ ...ports, shown, loadChanges }, writes),
  ...activityActions(ports, writes),
};

type CrmState = CrmFields & typeof actions;

export const useCrmStore = create<CrmState>()(() => ({
  ...emptyCrm(),
  // Screens wait for the first load, whoever asks for it.
  loading: true,
  crmSyncSupported: false,
  snapshotRevision: 0,
  flowsHomeRequest: 0,
  flowOpenRequest: 0,
  ...actions,
}));

export function resetCrmForAccountSwitch(): void {
  crmRestores.reset();
  forgetFailedRuns();
  useCrmStore.setState(emptyCrm());
}

registerAccountSteps({
  reset: resetCrmForAccountSwitch,
  start(owner) {
    if (owner === null || !isBackendCrmEnabled()) return () => undefined;
    const endWatch = startCrmSyncWatch(ports, { fetchCrm, changes, pollAutomationEvents });
    const endRecovery = startCrmLoadRecovery(ports, fetchCrm);
    return () => {
      endWatch();
      endRecovery();
    };
  },
});
