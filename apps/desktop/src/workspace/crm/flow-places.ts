/** How links, the origins of work in the background, and sign-ins reach flows and their cards. Loaded for what it registers. */
import { backendMutation } from '@/foundation/cloud/backend/backend-client';
import { isBackendDocumentsEnabled } from '@/foundation/cloud/backend/backend-areas';
import { isAccountLocalOwner } from '@/foundation/account/account-local';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useUiStore } from '@/foundation/screens/ui-store';
import { translateNow } from '@/workspace/translate';
import { registerPreferenceRefresh } from '../preferences/cloud-preferences';
import { type OpenOutcome, registerEntityAccess } from '../processes/entity-origin';
import { registerLinkPlaces } from '../references/note-links';
import { registerModuleView, registerReferenceOpener } from '../references/open-reference';
import { useCrmStore } from './crm-store';
import { uploadLegacySavedCrmViews } from './legacy/saved-views-upload';
import { rehydrateCrmUi } from './ui-prefs';

/**
 * Reads the store afresh at each call. The handlers below rely on this after an await: a state
 * object taken before a fetch would still hold the old lists.
 */
const crm = useCrmStore.getState;

/**
 * Gives null, which the opener of flow links passes on for a flow that was opened; its other
 * results are texts.
 */
function showFlow(id: string): null {
  crm().setActiveFlowId(id);
  useUiStore.getState().requestPage('crm');
  return null;
}

// Links

registerReferenceOpener('flow', async (id) => {
  const isListed = () => crm().flows.some((flow) => flow.id === id);
  const isArchived = () => crm().archivedFlows.some((flow) => flow.id === id);
  if (!isListed()) await crm().fetchCrm();
  if (isListed()) return showFlow(id);
  // Kept before the archive is asked, so that 'missing' needs both lists to have loaded. If the
  // first list failed and the archive loaded without the flow, the answer is 'unavailable', since
  // the flow may still exist.
  const isLoaded = crm().loadError === null;
  if (!isArchived()) await crm().fetchArchivedFlows();
  if (!isArchived()) return isLoaded && crm().archivedFlowsError === null ? 'missing' : 'unavailable';
  // An archived flow isn't made the active one: the archive is requested instead.
  useUiStore.getState().requestArchived();
  return 'unavailable';
});

registerLinkPlaces({
  load: () => !crm().hydrated && crm().fetchCrm(),
  list: () => {
    const { flows, leads } = crm();
    // A card whose flow isn't in the list finds no name here and so gets an undefined folder.
    const names = new Map(flows.map(({ id, name }) => [id, name]));
    const cards = leads.filter(({ deletedAt }) => !deletedAt);
    return [
      ...cards.map(({ id, name, flowId }) => ({
        title: name,
        category: 'leads' as const,
        entityType: 'lead' as const,
        entityId: id,
        folder: names.get(flowId ?? ''),
      })),
      ...flows.map(({ id, name }) => ({
        title: name,
        category: 'flows' as const,
        internalRef: { kind: 'flow' as const, id },
      })),
    ];
  },
});
registerModuleView('crm:all', () => {
  crm().openFlowsHome();
  useUiStore.getState().requestPage('crm');
});

// Cards that work was started from

const isShownLead = (id: string) => crm().leads.some((lead) => lead.id === id && !lead.deletedAt);

registerEntityAccess({
  findLead(id) {
    const { leads, archivedLeads, flows, archivedFlows } = crm();
    // Live cards come before archived ones, so the live one wins if an id is in both lists.
    // Deleted cards are left out of the first list only.
    const lead = [...leads.filter(({ deletedAt }) => !deletedAt), ...archivedLeads].find((one) => one.id === id);
    const flow = [...flows, ...archivedFlows].find((one) => one.id === lead?.flowId);
    // Undefined for an unknown card. An empty name gives way to the id, and flowName is absent
    // when neither list has the flow.
    return lead && { title: lead.name || lead.id, ...(flow && { flowName: flow.name }) };
  },
  openFlow: showFlow,
  async openLead(id): Promise<OpenOutcome> {
    const { requestArchived, requestOpenLead, requestPage } = useUiStore.getState();
    // A card absent from a list that loaded without error costs no second fetch; the search goes
    // on in the archive.
    if (!isShownLead(id) && (!crm().hydrated || crm().loadError !== null)) await crm().fetchCrm();
    if (isShownLead(id)) {
      requestOpenLead(id);
      requestPage('crm');
      return 'ok';
    }
    const isLoaded = crm().loadError === null;
    await crm().fetchArchivedLeads();
    const isArchived = crm().archivedLeads.some((lead) => lead.id === id);
    // Finding the card in the archive is proof enough, even if the live list failed. Not finding
    // it counts only when both loads went well.
    const isKnown = crm().error === null && (isArchived || isLoaded);
    if (!isKnown) return notOpened('unavailable', 'tasks.originFlowLookupFailed');
    if (!isArchived) return notOpened('missing', 'tasks.originFlowUnavailable');
    requestArchived({ type: 'flow-card', id });
    requestPage('processes');
    return 'archived';
  },
});

function notOpened(
  outcome: OpenOutcome,
  reason: 'tasks.originFlowLookupFailed' | 'tasks.originFlowUnavailable',
): OpenOutcome {
  useNotificationsStore.getState().pushError({ message: translateNow(reason), context: 'tasks.openFlowOrigin' });
  return outcome;
}

// What follows a person from device to device

registerPreferenceRefresh(async (_, owner) => {
  await rehydrateCrmUi(owner);
  // Asked after the await, because another account may have signed in meanwhile; the old views are
  // then not uploaded.
  if (owner === undefined || !isBackendDocumentsEnabled() || !isAccountLocalOwner(owner)) return;
  await uploadLegacySavedCrmViews(owner, backendMutation);
});
