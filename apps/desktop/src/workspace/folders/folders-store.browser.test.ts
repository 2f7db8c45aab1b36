import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { accountScopedKey } from '@/foundation/account/account-local';
import { setAccountSession } from '@/foundation/account/account-session';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const cloud = await connectToCloud();
const { backendQuery } = await import('@/foundation/cloud/backend/backend-client');
const { documentsBackend } = await import('../notes/documents-backend');
const { useDocumentsStore } = await import('../notes/documents-store');
const { isLocalFolderId } = await import('./folder-ids');
const { FOLDER_ORDER_KEY, loadFolderOrder, rehydrateFolderPrefs } = await import('./folder-prefs');
const { foldersBackend } = await import('./folders-backend');
const { recalledFolders } = await import('./folders-state');
const { useFoldersStore } = await import('./folders-store');
const { resolveFolderCanonicalId } = await import('./pending-folders');

const store = useFoldersStore.getState;
const names = () => store().folders.map(({ name }) => name);
const told = () => useNotificationsStore.getState().items.map(({ context, message }) => [context, message]);
const callsOf = async (name: string) => (await cloud.requests()).filter(({ call }) => call === name).length;
const listed = async () => Object.fromEntries((await foldersBackend.list()).map((row) => [row.name, row]));
const refusal = { status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } };

let people = 0;

beforeEach(async () => {
  await cloud.signIn(`person${++people}@example.org`);
  await vi.waitFor(() => expect(store()).toMatchObject({ hydrated: true, loading: false }));
  useNotificationsStore.getState().clear();
});

/** A folder that the cloud knows. */
async function made(name: string, parentId: string | null = null): Promise<string> {
  const { id } = await store().createFolder(name, parentId);
  return resolveFolderCanonicalId(id);
}

test('what is put into a folder that is still being made lies in the right one afterwards', async () => {
  await cloud.order({ call: 'folders:create', delayMs: 400, times: 2 });
  const garden = await store().createFolder('Garden');
  const beds = await store().createFolder('Beds', garden.id);
  store().toggleFavoriteItem(beds.id);
  store().selectFolder(beds.id);
  store().setSiblingOrder(null, [garden.id]);
  void store().renameFolder(garden.id, 'Orchard');
  const note = documentsBackend.create({ title: 'Peas', content: '', folder_id: beds.id });
  expect(store()).toMatchObject({ folders: [{ name: 'Orchard' }, { name: 'Beds' }], favoriteIds: [beds.id] });
  expect(recalledFolders()).toMatchObject({ selectedFolderId: null, favoriteIds: [], folderOrder: {} });
  expect([...recalledFolders().expandedIds]).toEqual([]);

  const folderId = (await note).folder_id ?? '';
  await vi.waitFor(async () => expect(await listed()).toHaveProperty('Orchard'));
  const { Orchard: top, Beds: below } = await listed();
  expect([folderId, below?.parent_id]).toEqual([below?.id, top?.id]);
  await vi.waitFor(async () => expect(await backendQuery('userPreferences:favorites')).toEqual([folderId]));
  expect(store()).toMatchObject({ folders: [top, below], favoriteIds: [folderId], selectedFolderId: folderId });
  expect(recalledFolders()).toMatchObject({ favoriteIds: [folderId], folderOrder: { root: [top?.id] } });
  expect([...recalledFolders().expandedIds]).toEqual([top?.id]);
});

test('a folder that can’t be made takes along what was put into it, but no note, and one notice tells of it', async () => {
  const kept = await made('Kept');
  const { id } = await documentsBackend.create({ title: 'Old', content: '', folder_id: kept });
  await cloud.order({ call: 'folders:create', delayMs: 200, ...refusal });
  const garden = await store().createFolder('Garden');
  const beds = await store().createFolder('Beds', garden.id);
  store().toggleFavoriteItem(beds.id);
  const moved = expect(store().moveFolder(kept, garden.id)).rejects.toThrow('Not now');
  const movedNote = useDocumentsStore.getState().updateDocument(id, { folder_id: garden.id });
  const note = documentsBackend.create({ title: 'Peas', content: '', folder_id: garden.id });

  await expect(movedNote).rejects.toThrow('Not now');
  expect((await note).folder_id).toBeNull();
  expect((await documentsBackend.get(id)).folder_id).toBe(kept);
  await moved;
  expect(store()).toMatchObject({ folders: [{ name: 'Kept', parent_id: null }], favoriteIds: [], focusFolderId: null });
  expect(told()).toEqual([['folders.create', 'Not now']]);
});

test('a folder that is deleted while it is being made is deleted in the cloud, too', async () => {
  await cloud.order({ call: 'folders:create', delayMs: 200 });
  const garden = await store().createFolder('Garden');
  await store().createFolder('Beds', garden.id);
  await store().deleteFolder(garden.id);
  expect(names()).toEqual([]);
  await vi.waitFor(async () => expect(await foldersBackend.listArchived()).toMatchObject([{ name: 'Garden' }]));
  expect([names(), await foldersBackend.list(), told()]).toEqual([[], [], []]);
});

test('a folder moves anywhere but into itself', async () => {
  const garden = await made('Garden');
  const beds = await made('Beds', garden);
  const peas = await made('Peas', beds);
  const updates = await callsOf('folders:update');
  await expect(store().moveFolder(garden, peas)).rejects.toThrow('Invalid folder move: descendant');
  await store().moveFolder(peas, beds);
  expect(await callsOf('folders:update')).toBe(updates);

  // The second one would close a circle, which the cloud doesn't know yet.
  const shed = await made('Shed');
  const first = store().moveFolder(shed, peas);
  await expect(store().moveFolder(garden, shed)).rejects.toThrow('Invalid folder move: descendant');
  await first;
  expect((await listed())['Shed']?.parent_id).toBe(peas);
  await cloud.order({ call: 'folders:update', ...refusal });
  await expect(store().moveFolder(shed, null)).rejects.toThrow('Not now');
  expect(store().folders.find(({ id }) => id === shed)?.parent_id).toBe(peas);
});

test('a new name stays on the screen while the cloud takes it, and goes when the cloud refuses', async () => {
  const garden = await made('Garden');
  await cloud.order({ call: 'folders:update', delayMs: 200 });
  const renamed = store().renameFolder(garden, 'Orchard');
  await store().fetchFolders();
  expect(names()).toEqual(['Orchard']);
  await cloud.order({ call: 'folders:update', delayMs: 300, ...refusal });
  const refused = expect(store().renameFolder(garden, 'Meadow')).rejects.toThrow('Not now');
  await renamed;
  expect(names()).toEqual(['Meadow']);
  await refused;
  expect(names()).toEqual(['Orchard']);

  // A move sends the name, too, and must not come after the next one.
  const shed = await made('Shed');
  await cloud.order({ call: 'folders:update', delayMs: 200 });
  await Promise.all([store().moveFolder(shed, garden), store().renameFolder(shed, 'Hut')]);
  expect(await listed()).toMatchObject({ Hut: { parent_id: garden } });
});

test('a folder that was moved out of a deleted one, or couldn’t get into it, is still there', async () => {
  const garden = await made('Garden');
  const beds = await made('Beds', garden);
  await cloud.order({ call: 'folders:update', delayMs: 200 });
  const out = store().moveFolder(beds, null);
  await store().deleteFolder(garden);
  await out;
  expect([names(), Object.keys(await listed())]).toEqual([['Beds'], ['Beds']]);

  const { id: shed } = await store().createFolder('Shed');
  const into = expect(store().moveFolder(beds, shed)).rejects.toThrow('Folder not found');
  await store().deleteFolder(shed);
  await into;
  await vi.waitFor(() => expect(names()).toEqual(['Beds']));
});

test('a note that was moved out of a folder stays when that is deleted a moment later', async () => {
  const garden = await made('Garden');
  const { id } = await documentsBackend.create({ title: 'Peas', content: '', folder_id: garden });
  await cloud.order({ call: 'folders:create', delayMs: 200 });
  const shed = await store().createFolder('Shed');
  const moved = useDocumentsStore.getState().updateDocument(id, { folder_id: shed.id });
  await store().deleteFolder(garden);
  await moved;
  const note = await documentsBackend.get(id);
  expect([note.folder_id, Boolean(note.archived_at)]).toEqual([(await listed())['Shed']?.id, false]);
});

test('a deleted folder takes its tree along, and brings it back', async () => {
  const garden = await made('Garden');
  const beds = await made('Beds', garden);
  store().selectFolder(beds);
  await store().deleteFolder(garden);
  expect(store()).toMatchObject({ folders: [], selectedFolderId: null });
  await store().fetchArchivedFolders();
  expect(store().archivedFolders).toHaveLength(2);
  await store().restoreFolder(garden);
  expect(store().archivedFolders).toEqual([]);
  expect(names()).toEqual(['Garden', 'Beds']);

  await store().deleteFolder(garden);
  await cloud.order({
    call: 'folders:hardDelete',
    status: 200,
    body: { status: 'success', value: null, logLines: [] },
  });
  await expect(store().hardDeleteFolder(garden)).rejects.toThrow('couldn’t be deleted');
  await store().hardDeleteFolder(garden);
  expect([store().archivedFolders, await foldersBackend.listArchived()]).toEqual([[], []]);
});

test('a list that was on its way while a folder was made is asked for again', async () => {
  const lists = await callsOf('folders:list');
  await cloud.order({ call: 'folders:list', delayMs: 300 });
  const listing = store().fetchFolders();
  await vi.waitFor(async () => expect(await callsOf('folders:list')).toBe(lists + 1));
  await made('Garden');
  await listing;
  expect(names()).toEqual(['Garden']);
});

test('the order of folders comes to another device of the same person alone', async () => {
  const [first, second] = [await made('Garden'), await made('Shed')];
  store().reorderFolders(second, first);
  expect(store().folderOrder).toEqual({ root: [second, first] });
  await vi.waitFor(async () => expect(await callsOf('userPreferences:setFolderOrder')).toBeGreaterThan(0));
  localStorage.removeItem(accountScopedKey(FOLDER_ORDER_KEY));
  expect(await rehydrateFolderPrefs('somebody else')).toEqual({ folderOrder: null });
  expect(loadFolderOrder()).toEqual({});
  await vi.waitFor(async () => expect((await rehydrateFolderPrefs()).folderOrder).toEqual({ root: [second, first] }));
  expect(loadFolderOrder()).toEqual({ root: [second, first] });
  await foldersBackend.reorder([second, first]);
  expect((await foldersBackend.list()).map(({ name }) => name)).toEqual(['Shed', 'Garden']);
});

test('nothing of an account reaches the next one', async () => {
  const garden = await made('Garden');
  store().toggleFavoriteItem(garden);
  store().selectFolder(garden);
  store().setSiblingOrder(null, [garden]);
  await cloud.order({ call: 'folders:create', delayMs: 200 });
  void store().createFolder('Beds', garden);
  await cloud.signIn('next@example.org');
  expect(store()).toMatchObject({ folders: [], selectedFolderId: null, favoriteIds: [], folderOrder: {} });
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect([names(), told()]).toEqual([[], []]);

  await setAccountSession(null);
  await cloud.signIn(`person${people}@example.org`);
  await vi.waitFor(() => expect(names()).toEqual(['Garden', 'Beds']));
  expect(store()).toMatchObject({ selectedFolderId: garden, favoriteIds: [garden], folderOrder: { root: [garden] } });
  expect(store().folders.some(({ id }) => isLocalFolderId(id))).toBe(false);
});
