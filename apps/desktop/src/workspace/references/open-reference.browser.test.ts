/*
 * Runs links to places of the workspace through the real stores against a signed-in test cloud,
 * and checks for each whether it opened or which reason was given. The `open` helper turns a
 * result into one word, so that a case reads as a place and its outcome. The stores are shared by
 * the tests of this file, so notices and the pending page are cleared before each one. Folders go
 * through the cloud, while vaults are written straight into the settings and vault stores.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
/**
 * Static imports would be evaluated before the await above. These modules are imported dynamically
 * so that they load once the cloud connection stands.
 */
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { useUiStore } = await import('@/foundation/screens/ui-store');
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { isLocalFolderId, resolveFolderIdSync } = await import('../folders/folder-ids');
const { useFoldersStore } = await import('../folders/folders-store');
const { useVaultStore } = await import('../vault/vault-store');
const { NEW_CATALOG } = await import('../vault/vault-catalog');
const { openInternalReferenceUri } = await import('./open-reference');

const notices = () => useNotificationsStore.getState().items;
/**
 * Gives 'opened', the reason of a broken link, or undefined for a text that is no link. The place
 * goes into the address as it stands, so a colon must come already encoded, as in `notes%3Aall`.
 */
const open = async (place: string) => {
  const result = await openInternalReferenceUri(`quenvarlis://ref/v1/${place}`);
  return result?.status === 'broken' ? result.reason : result?.status;
};

beforeAll(() => cloud.signIn('ana@example.org'));
beforeEach(() => {
  useNotificationsStore.setState({ items: [] });
  useUiStore.setState({ pendingPage: null });
});

test('a folder opens, in the archive it says so, and one that is gone is missing', async () => {
  const { createFolder, deleteFolder } = useFoldersStore.getState();
  const made = await createFolder('Trips', null);
  // The id that `createFolder` gives may still be a local one. The link is built once it resolves
  // to an id that isn't.
  await expect.poll(() => isLocalFolderId(resolveFolderIdSync(made.id))).toBe(false);
  const id = resolveFolderIdSync(made.id);
  expect(await open(`folder/${id}`)).toBe('opened');
  expect([useFoldersStore.getState().selectedFolderId, useUiStore.getState().pendingPage]).toEqual([id, 'dictate']);

  await deleteFolder(id);
  // The folder has left the list but is found among the archived ones, which counts as
  // 'unavailable' and not as 'missing'.
  expect(await open(`folder/${id}`)).toBe('unavailable');
  expect(notices()[0]).toMatchObject({
    message: expect.stringContaining('Folder'),
    detail: expect.stringContaining('archive'),
  });
  expect(await open('folder/gone')).toBe('missing');
  expect(notices()[0]?.detail).toContain('no longer exists');

  // One of the two lists that fails is enough: a folder not found may then be in the list that
  // didn't load, so it can't be called missing.
  for (const call of ['folders:list', 'folders:listArchived']) {
    await cloud.order({ call, status: 560, body: { status: 'error', errorMessage: 'Not now', logLines: [] } });
    expect(await open('folder/elsewhere')).toBe('unavailable');
  }
  expect(notices()[0]?.detail).toContain('network');
});

// A note opens whatever its id, because the opener doesn't look it up. The bookmark `a` doesn't
// parse, and `vault:gone` names a vault that isn't among the sources; both are missing. A view
// that nobody registered is unsupported.
test.each([
  ['note/any', 'opened'],
  ['bookmark/a~b', 'opened'],
  ['bookmark/a', 'missing'],
  ['module-view/notes%3Aall', 'opened'],
  ['module-view/notes%3Aarchive', 'unsupported'],
  ['graph-source/tags', 'opened'],
  ['graph-source/vault%3Agone', 'missing'],
  ['vault/gone', 'missing'],
])('%s: %s', async (place, outcome) => expect(await open(place)).toBe(outcome));

test('a folder of a vault needs the vault, and an id of its own', async () => {
  const source = { vaultId: 'v', path: '/v', name: 'V', mounted: false };
  // Gives `one` the directory d0, and `twice` both d1 and d2, so that a single id leads to two
  // directories.
  const folderIdentities = ['one', 'twice', 'twice'].map((folderId, index) => ({ folderId, dir: `d${index}` }));
  useSettingsStore.setState({ vaultSources: [source] });
  useVaultStore.setState({ byVault: new Map([['v', { ...NEW_CATALOG, folderIdentities }]]) });
  expect(await open('vault/v')).toBe('unavailable');
  // The catalog knows `one`, but the vault isn't mounted yet, and so the same link opens only at
  // the end of the test.
  expect(await open('vault-folder/v/one')).toBe('unavailable');
  useSettingsStore.setState({ vaultSources: [{ ...source, mounted: true }] });
  expect(await open('vault-folder/v/twice')).toBe('collision');
  expect(await open('vault-folder/v/none')).toBe('missing');
  expect(await open('vault-folder/v/one')).toBe('opened');
});

test('any other address is none of these', async () =>
  expect(await openInternalReferenceUri('https://example.org')).toBeNull());
