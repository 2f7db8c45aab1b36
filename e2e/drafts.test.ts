/** Several pages of one account write the same thing, with a network that comes and goes. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { versionsOf } from '../dev/cloud/backend/entity-edits';
import { memosOf } from '../dev/cloud/backend/functions/memos';
import { type Device, openWorld, type Window, type World } from '../dev/walk/pages';

let world: World;

beforeAll(async () => {
  world = await openWorld('memo');
});
afterAll(() => world.close());

/** Long enough for calls that are tried again. */
const SOON = { timeout: 20_000 };
const UPDATE = 'memos:update';
let people = 0;

/** Two devices of somebody new, both with the same memo open. */
async function twoDevices() {
  const email = `person${++people}@example.org`;
  const devices = [await world.device(email), await world.device(email)] as const;
  const windows = [await devices[0].open(), await devices[1].open()] as const;
  const id = await windows[0].does('create', 'Plans');
  for (const window of windows) await window.does('open', id);
  const account = world.cloud.accounts.byEmail(email);
  if (!account) throw new Error('Nobody signed in.');
  const db = world.cloud.databaseOf(account);
  const updates = () =>
    world.cloud.requests.filter(({ call, body }) => call === UPDATE && body.includes(id)).map(({ body }) => body);
  return { devices, windows, id, updates, memo: () => memosOf(db).get(id), versions: () => versionsOf(db).all(), db };
}

async function back(device: Device, window: Window): Promise<void> {
  await device.context.setOffline(false);
  await expect.poll(() => window.does('unsent'), SOON).toEqual([]);
}

test('what two devices changed apart stands together, with one write each', async () => {
  const { devices, windows, id, memo, updates } = await twoDevices();
  const [ana, ben] = windows;
  for (const { context } of devices) await context.setOffline(true);
  await ana.does('change', id, { title: 'Plans for May' });
  await ben.does('type', id, 'Buy seeds.');
  await back(devices[0], ana);
  await back(devices[1], ben);
  expect(memo()).toMatchObject({ title: 'Plans for May', content: 'Buy seeds.' });
  expect(updates()).toHaveLength(2);

  await ana.does('change', id, { tags: ['garden', 'spring'] });
  await expect.poll(() => memo()?.tags, SOON).toHaveLength(2);
  for (const window of windows) await window.does('open', id);
  for (const { context } of devices) await context.setOffline(true);
  await ana.does('change', id, { tags: ['garden', 'spring', 'may'] });
  await ben.does('change', id, { tags: ['spring'] });
  await back(devices[1], ben);
  await back(devices[0], ana);
  expect(memo()?.tags).toEqual(['spring', 'may']);
});
