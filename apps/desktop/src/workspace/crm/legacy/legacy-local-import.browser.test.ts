/*
 * Runs the import of flows and cards kept on a device against a test cloud and checks what arrives
 * there. Each test signs in an account of its own, writes old data to that account's local
 * storage, starts the import and compares its count, the notifications and the stored records.
 * Answers and delays ordered from the cloud beforehand bring about a refusal and a change of
 * account halfway. The last cases check request ids alone.
 */
import { expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { writeAccountLocal } from '@/foundation/account/account-local';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { CRM_LEGACY_LEADS_KEY, CRM_LEGACY_STATE_KEY } from '../crm-constants';

/**
 * The modules under test are imported dynamically further down so that they load after the
 * connection is there; static imports would run first.
 */
const cloud = await connectToCloud();
const { crmBackend } = await import('../crm-backend');
const { importLegacyLocalCrm, legacyImportRequestId, runLegacyCrmImportOnce } = await import('./legacy-local-import');

const told = () => useNotificationsStore.getState().items.map(({ message }) => message);
const creations = async () => (await cloud.requests()).filter(({ call }) => call === 'crm:createLead').length;

test('of the cards on this device one is refused: the others are there, and it alone is sent again after the next start', async () => {
  const owner = await cloud.signIn('ana@example.org');
  const stages = [
    { id: 'one', name: 'New' },
    { id: 'two', name: ' Almost done ' },
  ];
  // The refusal ordered below meets the card 'a/b', which comes first in the list.
  const leads = ['a/b', 'lamp-0001', 'chair-0001'].map((id) => ({ id, name: id, flowId: 'shop', stage: 'two' }));
  const others = [
    { id: 'free-0001', name: 'free-0001' },
    { id: 'old-00001', name: 'old-00001', archivedAt: '2024-01-01' },
  ];
  const state = { flows: [{ id: 'shop', name: 'Shop', stages }], leads: [...leads, ...others] };
  writeAccountLocal(CRM_LEGACY_STATE_KEY, JSON.stringify(state));
  await cloud.order({
    call: 'crm:createLead',
    status: 560,
    body: { status: 'error', errorMessage: 'No', logLines: [] },
  });

  // Of five cards the archived one is left out and one is refused, which leaves 3. The second call
  // finds its work done for this start and moves none.
  expect(await runLegacyCrmImportOnce(owner)).toBe(3);
  expect(await runLegacyCrmImportOnce(owner)).toBe(0);
  expect(told()).toContain('Cards on this device that couldn’t be moved to the cloud: 1');
  const stored = await crmBackend.list();
  expect(stored.flows).toMatchObject([{ name: 'Shop', creationRequestId: 'local-shop' }]);
  expect(stored.leads.map(({ name }) => name).toSorted()).toEqual(['chair-0001', 'free-0001', 'lamp-0001']);
  expect(stored.leads.find(({ name }) => name === 'lamp-0001')).toMatchObject({ stage: 'almost_done' });

  const before = await creations();
  // Calling the import directly gets past the once-only guard, as a new start would. Exactly one
  // more request shows that the three stored cards aren't sent again.
  expect(await importLegacyLocalCrm(owner)).toBe(1);
  expect(await creations()).toBe(before + 1);
  expect(told()).toContain('Cards moved from this device to the cloud: 1');
  expect(await importLegacyLocalCrm(owner)).toBe(0);
  expect(await creations()).toBe(before + 1);
  expect((await crmBackend.list()).leads).toHaveLength(4);
});

test('what can’t be read stays for a later version, and without a flow cards get the usual one', async () => {
  const ben = await cloud.signIn('ben@example.org');
  // Broken JSON, so the import reports it and moves nothing.
  writeAccountLocal(CRM_LEGACY_LEADS_KEY, '[{');
  expect(await importLegacyLocalCrm(ben)).toBe(0);
  expect(told()).toContain('The cards on this device couldn’t be read.');
  writeAccountLocal(
    CRM_LEGACY_LEADS_KEY,
    JSON.stringify([
      { id: 'x', name: 'X' },
      { name: 'Y', id: 'y' },
    ]),
  );
  expect(await importLegacyLocalCrm(ben)).toBe(2);
  expect((await crmBackend.list()).flows).toMatchObject([{ name: 'Sales', presetId: 'ventas' }]);
});

test('an import ends in silence once another account has signed in', async () => {
  const carla = await cloud.signIn('carla@example.org');
  const cards = ['first-0001', 'second-0001'].map((id) => ({ id, name: id }));
  writeAccountLocal(CRM_LEGACY_LEADS_KEY, JSON.stringify(cards));
  useNotificationsStore.getState().clear();
  // Flow creation takes 400 ms and the account changes after about 200, so the import is still
  // waiting for its flow and hasn't sent a card.
  await cloud.order({ call: 'crm:createFlow', delayMs: 400 });
  const importing = importLegacyLocalCrm(carla);
  await new Promise((resolve) => setTimeout(resolve, 200));
  const before = await creations();
  await cloud.signIn('dora@example.org');
  expect(await importing).toBe(0);
  expect([await creations(), told()]).toEqual([before, []]);
});

// An id that doesn't fit gets the prefix 'local-', with the slash turned into a dash. The long one
// is cut to 6 + 122 = 128 characters.
test.each([
  ['a/b', 'local-a-b'],
  ['card_12345', 'card_12345'],
  ['_card_12345', 'local-_card_12345'],
  ['x'.repeat(200), `local-${'x'.repeat(122)}`],
])('the card %s is sent as %s', (id, requestId) => expect(legacyImportRequestId(id)).toBe(requestId));
