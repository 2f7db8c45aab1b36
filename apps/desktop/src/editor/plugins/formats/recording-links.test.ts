/*
 * Uploads recordings to a test cloud and opens their links with a mock as the host. A recording
 * that exists has to reach the host under an address that serves its sound, while a deleted one
 * has to end in a notification and no call.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { startCloud } from '@dev/cloud/server';

const cloud = await startCloud();
// Node knows no names below "localhost".
vi.stubEnv('VITE_API_URL', cloud.url.replace('cloud.localhost', '127.0.0.1'));
const openExternal = vi.fn<(address: string) => unknown>();
/**
 * These imports wait until the server's address is in the environment; static ones would be loaded
 * before it is set.
 */
const { setApiSessionToken } = await import('@/foundation/cloud/api/session-token');
const { api } = await import('@/foundation/cloud/api/api');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { translateNow } = await import('@/foundation/i18n/translate');
const { openExternalLink } = await import('./link-keymap');
vi.stubGlobal('window', { quenvarlis: { openExternal } });
afterAll(() => cloud.close());

test('a link to a recording in the cloud opens under an address that can be heard, as long as there is one', async () => {
  setApiSessionToken(await cloud.accounts.issueToken(cloud.accounts.add('ana@example.org')));
  const { id } = (await api.transcribe.createJob({})) as { id: string };
  const answer = await api.transcribe.uploadOriginalAudio(id, { audio: new Blob(['sound']) });
  const { audio_url: recording } = answer as { audio_url: string };
  await openExternalLink(recording);
  const [opened = ''] = openExternal.mock.lastCall ?? [];
  // The stored address is refused when it is fetched as it stands, so the host must have been
  // given another one.
  expect((await fetch(recording)).ok).toBe(false);
  expect(await (await fetch(opened)).text()).toBe('sound');

  const other = (await api.transcribe.createJob({})) as { id: string };
  const gone = (await api.transcribe.uploadOriginalAudio(other.id, { audio: new Blob(['x']) })) as typeof answer;
  await api.transcribe.deleteJob(other.id);
  await openExternalLink((gone as { audio_url: string }).audio_url);
  // Still the call for the first recording: the deleted one added none.
  expect(openExternal).toHaveBeenCalledOnce();
  const told = useNotificationsStore.getState().items.filter(({ context }) => context === 'editor.link.open');
  expect(told.map(({ message }) => message)).toEqual([translateNow('borrarAudio.gone')]);
});
