/*
 * Checks how the page reaches the host object when it is absent, comes late or lacks members, and
 * what the host is sent. Each test puts its own `window` in place and, where there is a host,
 * compares the calls that it recorded. The bridge module is imported once, before any of these
 * hosts exists.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { syncMainUiStrings } from '@/foundation/i18n/host-strings';
import { desktopBridgeAtLoad, getDesktopBridge, hasDesktopBridge, withDesktopBridge } from './desktop-bridge';

// Without this, the host of one test would still be there in the next.
afterEach(() => vi.unstubAllGlobals());

test('without a host there is nothing, and nothing throws', async () => {
  const seen = () => [getDesktopBridge(), hasDesktopBridge(), withDesktopBridge(() => 1, 7)];
  expect(seen()).toEqual([undefined, false, 7]);
  vi.stubGlobal('window', {});
  expect(seen()).toEqual([undefined, false, 7]);
  await expect(syncMainUiStrings('es')).resolves.toBeUndefined();
});

test('a host that comes late is found, and may lack any member', async () => {
  const host = recordingHost();
  host.answers.set('vault.read', (id: string) => `text of ${id}`);
  host.missing.add('vault.rename').add('media');
  vi.stubGlobal('window', { quenvarlis: host.bridge });

  // Computed at the import, before the stub, so it stays empty while `getDesktopBridge` finds the
  // host.
  expect(desktopBridgeAtLoad).toBeUndefined();
  const bridge = getDesktopBridge();
  expect(bridge?.platform).toBe('linux');
  await expect(bridge?.vault?.read?.('n1')).resolves.toBe('text of n1');
  expect([bridge?.vault?.rename, bridge?.media?.readSource]).toEqual([undefined, undefined]);
  expect(host.calls).toEqual([{ member: 'vault.read', input: ['n1'] }]);
});

test('the host gets the texts of its dialogs, placeholders and all', async () => {
  const host = recordingHost();
  vi.stubGlobal('window', { quenvarlis: host.bridge });
  await syncMainUiStrings('es');
  expect(host.calls).toMatchObject([
    {
      member: 'setUiStrings',
      input: [{ locale: 'es', strings: { 'main.media.noAudio': 'Este archivo no tiene sonido.' } }],
    },
  ]);
});
