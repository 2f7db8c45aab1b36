/*
 * Copies a note through the real stores, with a cloud and a vault set up for the test, and reads
 * the written file back.
 */
import { expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { connectToVault } from '@dev/testing/vault-page';

const cloud = await connectToCloud();
const text = '---\nquenvarlis-id: qn_1\ntags: [sun]\nicon: 🌊\n---\nHigh ![a](../pic.png)\n';
const vault = await connectToVault({ 'Trips/Sea.md': text });
/**
 * Imported only now, because static imports would load these modules before the cloud and the
 * vault are connected.
 */
const { startVaults } = await import('../vault/start-vaults');
const { useVaultStore } = await import('../vault/vault-store');
const { useDocumentsStore } = await import('../notes/documents-store');
const { duplicateNote } = await import('./duplicate');

test('the copy of a vault note lies beside it, with all that it holds but its identity', async () => {
  await cloud.signIn('ana@example.com');
  startVaults();
  await useVaultStore.getState().mount();
  await useDocumentsStore.getState().refreshLists();
  const source = useDocumentsStore.getState().treeDocuments.find(({ title }) => title === 'Sea');
  const copy = await duplicateNote(source?.id ?? '');
  expect(copy).toMatchObject({ title: 'Sea (copy)', folder_id: source?.folder_id });
  const written = await vault.read('Trips/Sea (copy).md');
  // The identity is a new one, while the image path stays as it was, since the copy lies in the
  // same folder.
  expect(written).toMatch(
    /^---\nquenvarlis-id: qn_\w{32}\ntags:\n {2}- sun\nicon: 🌊\n---\nHigh !\[a\]\(..\/pic.png\)\n$/,
  );
});
