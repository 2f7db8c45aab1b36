/** Several pages of one account write the same thing, with a network that comes and goes. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { versionsOf } from '../dev/cloud/backend/entity-edits';
import { memosOf, removedMemosOf } from '../dev/cloud/backend/functions/memos';
import { type Device, openWorld, type Window, type World } from '../dev/walk/pages';
import { type StoredKind, walk } from '../dev/walk/walk';

const memos: StoredKind = {
  calls: ['memos:update', 'memos:update', 'memos:get', 'properties:editReceipt'],
  create: (db) => memosOf(db).insert({ title: 'Plans', content: '', tags: [], folderId: null })._id,
  has: (db, id) => memosOf(db).get(id) !== undefined,
  texts: (db) =>
    [memosOf(db), removedMemosOf(db), versionsOf(db)].flatMap((table) => table.all().map(({ content }) => content)),
};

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
  const db = world.cloud.databaseOf(world.cloud.accounts.add(email));
  const id = memos.create(db);
  const devices = [await world.device(email), await world.device(email)] as const;
  const windows = [await devices[0].open(), await devices[1].open()] as const;
  for (const window of windows) await window.does('look', id);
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
  for (const window of windows) await window.does('look', id);
  for (const { context } of devices) await context.setOffline(true);
  await ana.does('change', id, { tags: ['garden', 'spring', 'may'] });
  await ben.does('change', id, { tags: ['spring'] });
  await back(devices[1], ben);
  await back(devices[0], ana);
  expect(memo()?.tags).toEqual(['spring', 'may']);
});

test('a page that ends before the answer sends the same edit when it is back, and the server has it once', async () => {
  const { devices, windows, id, memo, updates } = await twoDevices();
  world.cloud.order({ call: UPDATE, pauseMs: 60_000 });
  await windows[0].does('type', id, 'Water the beans.');
  await expect.poll(() => memo()?.content, SOON).toBe('Water the beans.');
  const saved = memo();
  await windows[0].kill();

  const again = await devices[0].open();
  await expect.poll(() => again.does('unsent'), SOON).toEqual([]);
  const operations = updates().map((body) => /"operationId":"([^"]+)"/.exec(body)?.[1]);
  expect(operations).toEqual([operations[0], operations[0]]);
  expect(memo()).toEqual(saved);
});

test('of two who change the same word at once the later one’s text is kept as a version, once', async () => {
  const { devices, windows, id, memo, versions } = await twoDevices();
  const [ana, ben] = windows;
  await ana.does('type', id, 'We eat at 7');
  await expect.poll(() => memo()?.content, SOON).toBe('We eat at 7');
  await ben.does('look', id);
  await devices[1].context.setOffline(true);
  await ben.does('change', id, { content: 'We eat at 6' });
  await ben.does('change', id, { title: 'Ben’s plans' });
  await ana.does('change', id, { content: 'We eat at 8' });
  await expect.poll(() => memo()?.content, SOON).toBe('We eat at 8');
  await devices[1].context.setOffline(false);
  await expect.poll(() => versions().map(({ content }) => content), SOON).toEqual(['We eat at 6']);
  // What nobody else changed doesn't wait for an answer.
  await expect.poll(() => memo()?.title, SOON).toBe('Ben’s plans');
  await expect.poll(() => ben.does('notifications'), SOON).toContain('Compare the versions of this memo.');

  await ben.does('look', id);
  await ben.does('type', id, 'Bring bread.');
  await expect.poll(() => memo()?.content, SOON).toBe('We eat at 8\nBring bread.');
  await expect.poll(() => ben.does('unsent'), SOON).toEqual([]);
  expect(versions()).toHaveLength(1);
});

test('what was left unsent in one window stands beside what is written in another, also after a restart', async () => {
  const { devices, windows, id, memo, versions } = await twoDevices();
  const beside = await devices[0].open();
  await beside.does('look', id);
  await devices[0].context.setOffline(true);
  await windows[0].does('type', id, 'Order the soil.');
  await windows[0].kill();
  await beside.does('type', id, 'Mend the fence.');
  await devices[0].context.setOffline(false);
  const lines = () => memo()?.content.split(/\n+/).toSorted();
  await expect.poll(lines, SOON).toEqual(['Mend the fence.', 'Order the soil.']);
  expect(versions()).toEqual([]);
});

test('tags that one window adds and another removes, both before anything is sent, hold together', async () => {
  const { devices, windows, id, memo } = await twoDevices();
  await windows[0].does('change', id, { tags: ['garden', 'spring'] });
  await expect.poll(() => memo()?.tags, SOON).toHaveLength(2);
  const beside = await devices[0].open();
  await beside.does('look', id);
  await devices[0].context.setOffline(true);
  await windows[0].does('tag', id, 'may');
  await beside.does('untag', id);
  await back(devices[0], beside);
  expect(memo()?.tags).toEqual(['spring', 'may']);
});

test('what was written into something that is gone lies in a new one, to which a notification leads', async () => {
  const { devices, windows, id, db } = await twoDevices();
  await devices[0].context.setOffline(true);
  await windows[0].does('type', id, 'Ask about the well.');
  await windows[1].does('remove', id);
  await back(devices[0], windows[0]);
  expect(memosOf(db).all()).toMatchObject([{ title: 'Plans (your unsaved edits)', content: 'Ask about the well.' }]);
  const told = '“Plans” was deleted or moved elsewhere. What you had written is kept in a new note.';
  expect(await windows[0].does('notifications')).toContain(told);
});

test('what is kept of something that is gone has its name, also after a restart', async () => {
  const { devices, windows, id, db } = await twoDevices();
  await devices[0].context.setOffline(true);
  await windows[0].does('type', id, 'Ask about the well.');
  await windows[0].kill();
  await windows[1].does('remove', id);
  await devices[0].context.setOffline(false);
  await devices[0].open();
  await expect.poll(() => memosOf(db).all(), SOON).toMatchObject([{ title: 'Plans (your unsaved edits)' }]);
});

/** The same walks each time, so that a failure means the change at hand. `WALK_SEED` takes another one. */
const SEEDS = process.env['WALK_SEED'] ? [Number(process.env['WALK_SEED'])] : [1, 2];

test.each(SEEDS)(
  'whatever happens, all that was typed is there in the end (seed %i)',
  async (each) => {
    await walk(world, memos, { seed: each, steps: 60 });
  },
  180_000,
);
