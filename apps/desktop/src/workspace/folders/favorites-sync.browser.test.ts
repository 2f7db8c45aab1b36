import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { setAccountSession } from '@/foundation/account/account-session';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const cloud = await connectToCloud();
const { backendMutation, backendQuery } = await import('@/foundation/cloud/backend/backend-client');
const { favoriteEntityId } = await import('./favorite-ops');
const { queuedFavoriteOps } = await import('./favorites-queue');
const { saveFavoriteFolderIds } = await import('./folder-prefs');
const { useFoldersStore } = await import('./folders-store');

const store = useFoldersStore.getState;
const APPLY = 'userPreferences:applyFavoriteOps';
const inCloud = () => backendQuery('userPreferences:favorites');
const sent = async () => (await cloud.requests()).filter(({ call }) => call === APPLY).length;
const told = () => useNotificationsStore.getState().items.map(({ context }) => context);
const answers = (body: object) => ({ call: APPLY, status: 560, body: { status: 'error', logLines: [], ...body } });
const refusal = answers({ errorMessage: 'No', errorData: 'too many' });
const settled = (owner: string) => vi.waitFor(() => expect(queuedFavoriteOps(owner)).toEqual([]), 5_000);

let people = 0;
let owner: string;

beforeEach(async () => {
  owner = await cloud.signIn(`person${++people}@example.org`);
  useNotificationsStore.getState().clear();
});

test('of three favourites that wait, only the one that the cloud refuses is lost, with one notice', async () => {
  const taken = { call: APPLY, delayMs: 1 };
  for (const fault of [taken, refusal, taken, refusal]) await cloud.order(fault);
  // The first one goes out at once, and alone.
  for (const id of ['first', 'a', 'b', 'c']) store().toggleFavoriteItem(id);
  await settled(owner);
  expect(await inCloud()).toEqual(['first', 'a', 'c']);
  await vi.waitFor(() => expect(store().favoriteIds).toEqual(['first', 'a', 'c']));
  expect(told()).toEqual(['favorites.sync']);
});

test('favourites wait for the cloud through failures and starts, and the order of another device is taken over', async () => {
  const note = favoriteEntityId('note', 'n1');
  await cloud.order({ ...answers({ errorMessage: 'Server Error' }), times: 2 });
  store().toggleFavoriteItem('a');
  await vi.waitFor(() => expect(told()).toEqual(['favorites.sync']));
  store().toggleFavoriteItem(note);
  store().reorderFavorites(note, 'a', 'before');
  await vi.waitFor(async () => expect(await sent()).toBeGreaterThan(0));
  await setAccountSession(null);
  expect(store().favoriteIds).toEqual([]);

  await cloud.signIn(`person${people}@example.org`);
  expect(store().favoriteIds).toEqual([note, 'a']);
  await settled(owner);
  expect(await inCloud()).toEqual([note, 'a']);
  await backendMutation(APPLY, { ops: [{ type: 'move', id: 'a', targetId: note, edge: 'before' }] });
  await vi.waitFor(() => expect(store().favoriteIds).toEqual(['a', note]));
});

test('moves that the cloud shows before it has answered are not made twice', async () => {
  for (const id of ['a', 'b', 'c']) store().toggleFavoriteItem(id);
  await settled(owner);
  await cloud.order({ call: APPLY, delayMs: 100 });
  await cloud.order({ call: APPLY, pauseMs: 3 });
  store().toggleFavoriteItem('d');
  store().reorderFavorites('a', 'b', 'after');
  store().reorderFavorites('b', 'c', 'after');
  await settled(owner);
  expect(await inCloud()).toEqual(['a', 'c', 'b', 'd']);
  await vi.waitFor(() => expect(store().favoriteIds).toEqual(['a', 'c', 'b', 'd']));
});

test('favourites that lay on this device alone are handed over once, and offered again when the cloud refuses', async () => {
  await setAccountSession(null);
  const next = `person${++people}@example.org`;
  owner = await cloud.signIn(next);
  await setAccountSession(null);
  localStorage.clear();
  saveFavoriteFolderIds(['a', 'local-folder-1', 'b'], owner);
  await cloud.order(refusal);
  await cloud.signIn(next);
  await vi.waitFor(() => expect(told()).toEqual(['favorites.sync']));
  expect([await inCloud(), store().favoriteIds]).toEqual([[], ['a', 'b']]);

  store().toggleFavoriteItem('a');
  store().toggleFavoriteItem('c');
  await vi.waitFor(async () => expect(await inCloud()).toEqual(['c', 'b']));
  expect(store().favoriteIds).toEqual(expect.arrayContaining(['b', 'c']));
});
