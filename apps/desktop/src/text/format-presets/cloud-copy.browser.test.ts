/*
 * Plays a device and its cloud against each other: quick styles are saved here, synced, and read
 * back through rehydrateFormatPresets. Changes by another device are made by calling the mutation
 * directly, past the storage module. Ordered delays and failures put a save or a sign-in between a
 * request and its answer. Clearing localStorage before reading back shows what really reached the
 * cloud.
 */
import { beforeEach, expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { newFormatPreset } from './preset';
import { loadFormatPresets, rehydrateFormatPresets, saveFormatPresets, syncFormatPresets } from './storage';

const SET = 'userPreferences:setFormatPresets';
const cloud = await connectToCloud();
const { backendMutation } = await import('@/foundation/cloud/backend/backend-client');
/**
 * Gives a list, to be spread or flattened. Each call makes a new id, so equal names would still be
 * two styles.
 */
const styled = (name: string) => [{ ...newFormatPreset([{ key: 'bold' }]), name }];
const namesOf = (presets: readonly { name: string }[] | null) => presets?.map(({ name }) => name);
const sentPresets = async () => (await cloud.requests()).filter(({ call }) => call === SET).length;

let ana: string;

beforeEach(async () => {
  localStorage.clear();
  ana = await cloud.signIn('ana@example.org');
  await rehydrateFormatPresets();
});

test('what another device added stays, what it deleted stays away, and so it is with what is changed here', async () => {
  const [bold, calm, loud] = ['bold', 'calm', 'loud'].flatMap(styled);
  const names = () => namesOf(loadFormatPresets(ana))?.toSorted();
  saveFormatPresets(
    ana,
    [bold, calm].filter((preset) => preset !== undefined),
  );
  await syncFormatPresets(ana);
  // The other device keeps bold under its id, drops calm and adds loud. This device hasn't heard
  // of it yet.
  await backendMutation(SET, { formatPresets: [bold, loud] });
  // The list saved here still holds calm and lacks loud. The sync has to tell calm, deleted
  // elsewhere, from "new", added here, though the cloud has neither.
  saveFormatPresets(ana, [...loadFormatPresets(ana), ...styled('new')]);
  await syncFormatPresets(ana);
  expect(names()).toEqual(['bold', 'loud', 'new']);
  saveFormatPresets(
    ana,
    loadFormatPresets(ana).filter(({ name }) => name !== 'bold'),
  );
  await syncFormatPresets(ana);
  // With the local list gone, the names below come from the cloud, so the deletion of bold must
  // have arrived there.
  localStorage.clear();
  await rehydrateFormatPresets();
  expect(names()).toEqual(['loud', 'new']);
});

test('a change made while the cloud was away is sent later, and no older copy replaces it', async () => {
  saveFormatPresets(ana, styled('older'));
  await syncFormatPresets(ana);
  // The failed send must not make syncFormatPresets reject, or the test would end at that call.
  await cloud.order({ call: SET, status: 500, body: 'away' });
  saveFormatPresets(ana, styled('newer'));
  await syncFormatPresets(ana);
  // The cloud still holds "older" here, and the unsent change has to win over it.
  expect(namesOf(await rehydrateFormatPresets())).toEqual(['newer']);

  localStorage.clear();
  // Three starters show that nothing is left on the device, so the "newer" that follows was sent
  // in the meantime.
  expect(loadFormatPresets(ana)).toHaveLength(3);
  expect(namesOf(await rehydrateFormatPresets())).toEqual(['newer']);
  expect(namesOf(loadFormatPresets(ana))).toEqual(['newer']);
});

test('a change made while another is on its way follows it; then nothing is left to send', async () => {
  await cloud.order({ call: SET, delayMs: 100 });
  saveFormatPresets(ana, styled('first'));
  // Waits until the first request is out, so that the second save falls within the 100 ms before
  // its answer.
  await expect.poll(async () => (await cloud.requests()).at(-1)?.body).toContain('first');
  saveFormatPresets(ana, styled('second'));
  await syncFormatPresets(ana);
  const sent = await sentPresets();
  // Nothing has changed since the last sync, so the number of requests must stay the same.
  await syncFormatPresets(ana);
  expect(await sentPresets()).toBe(sent);
  localStorage.clear();
  expect(namesOf(await rehydrateFormatPresets())).toEqual(['second']);
});

test('what the cloud says too late changes nothing', async () => {
  saveFormatPresets(ana, styled('of Ana'));
  await syncFormatPresets(ana);
  // The answer takes 500 ms, so that the second account can sign in before it comes. It must then
  // be dropped, and not stored for either account.
  await cloud.order({ call: 'userPreferences:get', delayMs: 500 });
  const late = rehydrateFormatPresets();
  const ben = await cloud.signIn('ben@example.org');
  expect(await late).toBeNull();
  expect(loadFormatPresets(ben)).toHaveLength(3);
  expect(await rehydrateFormatPresets()).toBeNull();
});
