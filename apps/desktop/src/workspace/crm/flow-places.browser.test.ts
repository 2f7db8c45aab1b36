/*
 * Drives links to cards and flows through the real store against a test cloud, and checks both the
 * answer of the opener and what the screens would show. The tests share one flow and one card,
 * made in `beforeAll`, and run in order: the first needs a store that has loaded nothing, the
 * second purges the card, and the third archives the flow. The last one switches between two
 * people to follow the open flow and the saved filters between local storage and the cloud
 * preferences.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { formatInternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { connectToCloud } from '@dev/testing/cloud-page';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useUiStore } from '@/foundation/screens/ui-store';

/**
 * The cloud must be connected before the modules below are evaluated. Static imports would run
 * ahead of this await, hence the dynamic ones.
 */
const cloud = await connectToCloud();
const { backendMutation, backendQuery } = await import('@/foundation/cloud/backend/backend-client');
const { captureProcessEntityOrigin, openEntityOrigin } = await import('../processes/entity-origin');
const { openInternalReference } = await import('../references/open-reference');
const { useCrmStore } = await import('./crm-store');
const { SAVED_CRM_VIEWS_STORAGE_KEY } = await import('./legacy/saved-views-upload');
const { loadCrmActiveFlowId } = await import('./ui-prefs');

/**
 * Called anew for each check, as a state kept in a variable wouldn't show later changes.
 */
const crm = useCrmStore.getState;
const ui = useUiStore.getState;
const told = () => useNotificationsStore.getState().items.map(({ message }) => message);
/**
 * Counts over the whole run, so a test compares with a number it took earlier.
 */
const callsOf = async (name: string) => (await cloud.requests()).filter(({ call }) => call === name).length;
const preferences = () => backendQuery('userPreferences:get', {});

let flowId = '';
let cardId = '';

// Writes and reads go straight to the backend and not through the store's actions. The flow comes
// first because the card needs its id.
beforeAll(async () => {
  await cloud.signIn('ana@example.org');
  await backendMutation('crm:createFlow', { name: 'Board' });
  const { flows } = (await backendQuery('crm:list')) as { flows: { _id: string }[] };
  flowId = flows[0]?._id ?? '';
  await backendMutation('crm:createLead', { name: 'Lamp', flowId, requestId: 'lamp' });
  const { leads } = (await backendQuery('crm:list')) as { leads: { _id: string }[] };
  cardId = leads[0]?._id ?? '';
  await import('../preferences/cloud-preferences');
  await vi.waitFor(async () => expect(await callsOf('userPreferences:get')).toBeGreaterThan(0));
  // As on a screen that is opened long after the sign-in.
  await import('./flow-places');
});

const refusal = { status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } };

test('while the cards can’t be loaded, none is said to be gone', async () => {
  const before = await callsOf('crm:list');
  // Two refusals, one for the load that opening the card asks for and one for the repeat that
  // follows by itself. With a single one the repeat would succeed and the cards would be there.
  await cloud.order({ call: 'crm:list', ...refusal, times: 2 });
  expect(await openEntityOrigin({ entityType: 'lead', entityId: cardId })).toBe('unavailable');
  // The live line stands, so the cards are asked for once more by themselves.
  await vi.waitFor(async () => expect(await callsOf('crm:list')).toBe(before + 2));
  // The earlier load has to be over, so that the next refusal meets the one that the flow link
  // asks for.
  await vi.waitFor(() => expect(crm().loading).toBe(false));
  await cloud.order({ call: 'crm:list', ...refusal });
  expect(await openInternalReference({ kind: 'flow', id: flowId })).toMatchObject({ reason: 'unavailable' });
  expect(told()).not.toContain('This card is no longer there.');
});

// Relies on the test before, in which the loads of the cards were refused. The same card then goes
// from open to archived to purged, and the answer from `ok` to `archived` to `missing`.
test('a card is found before anything was loaded, in the archive, and not at all once it is gone', async () => {
  expect(await openEntityOrigin({ entityType: 'lead', entityId: cardId })).toBe('ok');
  expect(ui()).toMatchObject({ pendingOpenLeadId: cardId, pendingPage: 'crm' });
  const origin = captureProcessEntityOrigin({ documentId: cardId, fallbackTitle: '' });
  // The fallback title is empty, so "Lamp" can only come from the card itself.
  expect(origin).toMatchObject({ title: 'Lamp', path: expect.stringMatching(/\/ Board \/ Lamp$/) });

  await crm().archiveLead(cardId);
  expect(await openEntityOrigin({ entityType: 'flow_card', entityId: cardId })).toBe('archived');
  expect(ui().archivedFocus).toEqual({ type: 'flow-card', id: cardId });
  await crm().purgeLead(cardId);
  expect(await openEntityOrigin({ entityType: 'lead', entityId: cardId })).toBe('missing');
  expect(told()).toContain('This card is no longer there.');
});

test('links lead to a flow, and say when it is archived or gone', async () => {
  const open = (id: string) => openInternalReference({ kind: 'flow', id });
  expect(formatInternalReference({ kind: 'flow', id: flowId })).toContain(flowId);
  expect(await open(flowId)).toMatchObject({ status: 'opened' });
  expect(crm()).toMatchObject({ activeFlowId: flowId, flowsHome: false });
  // The choice reaches the cloud some time after the store has it, so this waits for it.
  await vi.waitFor(async () => expect(await preferences()).toMatchObject({ crmUi: { activeFlowId: flowId } }));
  expect(await openInternalReference({ kind: 'module-view', id: 'crm:all' })).toMatchObject({ status: 'opened' });
  expect(crm().flowsHome).toBe(true);
  // Archiving comes last, as the flow has to open normally before. An archived flow answers
  // `unavailable`, an id that doesn't exist `missing`.
  await crm().archiveFlow(flowId);
  expect(await open(flowId)).toMatchObject({ reason: 'unavailable' });
  expect(await open('gone')).toMatchObject({ reason: 'missing' });
});

test('the open flow and saved filters of an older version go to the cloud, and come from there to a new device', async () => {
  const views = [{ id: 'a', name: 'Mine', updatedAt: 5 }];
  // The first sign-in yields the id that the storage key needs. Leaving and coming back then makes
  // Ben's sign-in find the filters just put there.
  const ben = await cloud.signIn('ben@example.org');
  localStorage.setItem(`${SAVED_CRM_VIEWS_STORAGE_KEY}:${encodeURIComponent(ben)}`, JSON.stringify(views));
  await cloud.signIn('ana@example.org');
  await cloud.signIn('ben@example.org');
  await vi.waitFor(async () =>
    expect(await preferences()).toMatchObject({ savedCrmViews: { views: [{ name: 'Mine' }] } }),
  );
  // The choice is made again on each try, until the preferences in the cloud hold it.
  await vi.waitFor(async () => {
    crm().setActiveFlowId('board');
    expect(await preferences()).toMatchObject({ crmUi: { activeFlowId: 'board' } });
  });
  await cloud.signIn('ana@example.org');
  // Ben's open flow must not carry over to Ana on the same device.
  expect(loadCrmActiveFlowId()).not.toBe('board');
  const uploads = await callsOf('userPreferences:importSavedCrmViews');
  // Without Ben's local entry this device is like a new one to him, so "board" can only come back
  // from the cloud. The key is found by its beginning and by the encoded id at its end.
  localStorage.removeItem(
    Object.keys(localStorage).find(
      (key) => key.startsWith('quenvarlis-crm-active-flow') && key.endsWith(encodeURIComponent(ben)),
    ) ?? '',
  );
  await cloud.signIn('ben@example.org');
  await vi.waitFor(() => expect(loadCrmActiveFlowId()).toBe('board'));
  // An unchanged count shows that coming back didn't upload the filters a second time.
  expect(await callsOf('userPreferences:importSavedCrmViews')).toBe(uploads);
});
