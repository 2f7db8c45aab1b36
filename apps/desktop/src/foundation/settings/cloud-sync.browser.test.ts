/*
 * Plays two devices and two accounts in one browser, clearing local storage in between, to show
 * that a synced setting follows its account alone.
 */
import { expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { rehydrateAppSettings } from './cloud-sync';
import { useSettingsStore } from './settings-store';

const cloud = await connectToCloud();

test('what somebody sets on one device holds on the next, and for nobody else', async () => {
  await cloud.signIn('ana@example.org');
  useSettingsStore.getState().setHotkeyMode('hold');
  // Polled, because the setter doesn't wait for the cloud to take the change.
  await vi.waitFor(async () => expect(await rehydrateAppSettings()).toEqual({ hotkeyMode: 'hold' }), 10_000);

  // The next device has never seen Ana.
  localStorage.clear();
  await cloud.signIn('ben@example.org');
  expect(await rehydrateAppSettings()).toBeNull();
  localStorage.clear();
  await cloud.signIn('ana@example.org');
  expect(useSettingsStore.getState().hotkeyMode).toBe('toggle');
  await rehydrateAppSettings();
  // `rehydrateAppSettings` only changes the stored record; `load` brings it into the store.
  await useSettingsStore.getState().load();
  expect(useSettingsStore.getState().hotkeyMode).toBe('hold');
});
