import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
Object.assign(window, { quenvarlis: {} });
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { useUiStore } = await import('@/foundation/screens/ui-store');
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { useFoldersStore } = await import('../folders/folders-store');
const { isLocalFolderId, resolveFolderIdSync } = await import('../folders/folder-ids');
const { useDocumentsStore } = await import('../notes/documents-store');
const { NEW_CATALOG } = await import('../vault/vault-catalog');
const { useVaultStore } = await import('../vault/vault-store');
const { startVaults } = await import('../vault/start-vaults');
const { noteLinks } = await import('./note-links');

const ids = new Map<string, string>();

beforeAll(async () => {
  startVaults();
  await cloud.signIn('ana@example.org');
  for (const title of ['My garden', 'Gardens', 'Trip']) {
    ids.set(title, (await useDocumentsStore.getState().createDocument({ title, content: '' })).id);
  }
  const folder = await useFoldersStore.getState().createFolder('Jardín and garden', null);
  await vi.waitFor(() => expect(isLocalFolderId(resolveFolderIdSync(folder.id))).toBe(false));
  ids.set('folder', resolveFolderIdSync(folder.id));
  await useDocumentsStore.getState().fetchTreeDocuments();
});
beforeEach(() => {
  useNotificationsStore.setState({ items: [] });
  useUiStore.setState({ pendingPage: null, pendingOpenDocId: null });
});

test('“[[” finds what a link will still find tomorrow, the closest names first', async () => {
  const source = { vaultId: 'v', path: '/v', name: 'Garden vault', mounted: true };
  const directoryPaths = ['garden beds', 'garden tools'];
  const folderIdentities = [{ folderId: 'beds', dir: 'garden beds' }];
  useSettingsStore.setState({ vaultSources: [source] });
  useVaultStore.setState({ byVault: new Map([['v', { ...NEW_CATALOG, directoryPaths, folderIdentities }]]) });
  const found = (await noteLinks.wikiSearchProvider?.('gard')) ?? [];
  expect(found).toMatchObject([
    { title: 'Gardens', entityType: 'note', entityId: ids.get('Gardens') },
    { title: 'Garden vault', internalRef: { kind: 'vault', id: 'v' } },
    { title: 'garden beds', internalRef: { kind: 'vault-folder', vaultId: 'v', folderId: 'beds' } },
    { title: 'My garden' },
    { title: 'Jardín and garden', internalRef: { kind: 'folder', id: ids.get('folder') } },
  ]);
});

test('a link leads to the note that it names by its id or its title, and says when there is none', async () => {
  const open = (target: string) => noteLinks.wikiOpenHandler?.(target, new Event('click'));
  const asked = () => [useUiStore.getState().pendingPage, useUiStore.getState().pendingOpenDocId];
  open(`quenvarlis:note:${ids.get('Trip')}`);
  await expect.poll(asked).toEqual(['dictate', ids.get('Trip')]);
  open('gardens');
  await expect.poll(asked).toEqual(['dictate', ids.get('Gardens')]);
  open('Sea');
  await expect
    .poll(() => useNotificationsStore.getState().items)
    .toMatchObject([{ message: expect.stringContaining('“Sea”') }]);
});
