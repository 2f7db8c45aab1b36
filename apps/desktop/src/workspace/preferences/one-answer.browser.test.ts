/*
 * Signs in against a test cloud and checks that one sign-in asks for the preferences a single
 * time, though several parts want them. It then changes the folder order while a second sign-in is
 * still waiting for its answer, and expects the local order to win. Requests are counted over the
 * whole test, so the second sign-in brings the count to two.
 */
import { expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { setAccountSession } from '@/foundation/account/account-session';

const cloud = await connectToCloud();
const { useFoldersStore } = await import('../folders/folders-store');
const { resolveFolderCanonicalId } = await import('../folders/pending-folders');
await import('../crm/flow-places');

const GET = 'userPreferences:get';
const folders = useFoldersStore.getState;
const asked = async () => (await cloud.requests()).filter(({ call }) => call === GET).length;

test('a sign-in asks for the preferences once, and what is changed here meanwhile stays', async () => {
  await cloud.signIn('ana@example.org');
  expect(await asked()).toBe(1);
  const rows = [await folders().createFolder('Garden'), await folders().createFolder('Shed')];
  const [garden, shed] = await Promise.all(rows.map(({ id }) => resolveFolderCanonicalId(id)));
  if (!garden || !shed) throw new Error('No folders');
  folders().setSiblingOrder(null, [garden, shed]);
  await vi.waitFor(async () => expect(JSON.stringify(await cloud.requests())).toContain('setFolderOrder'));
  await setAccountSession(null);

  // Holds the answer back for half a second, so that the reorder below falls between the request
  // and its answer.
  await cloud.order({ call: GET, delayMs: 500 });
  const signedIn = cloud.signIn('ana@example.org');
  await vi.waitFor(async () => expect(await asked()).toBe(2));
  await vi.waitFor(() => expect(folders().folders).toHaveLength(2));
  folders().reorderFolders(shed, garden);
  await signedIn;
  expect(folders().folderOrder).toEqual({ root: [shed, garden] });
});
