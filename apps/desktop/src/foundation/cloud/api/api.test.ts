import { beforeEach, expect, test, vi } from 'vitest';
import type { Cloud } from '@dev/cloud/cloud';
import { cloudForModules } from '@dev/testing/cloud-client';

const TRANSLATE = '/v1/translate';

let cloud: Cloud;

beforeEach(async () => {
  cloud = await cloudForModules();
});

const tokenOf = (email: string) =>
  cloud.accounts.issueToken(cloud.accounts.byEmail(email) ?? cloud.accounts.add(email));
const bearers = () => cloud.requests.map(({ headers }) => headers['authorization']);

async function openApi(token?: string) {
  const session = await import('./session-token');
  session.setApiSessionToken(token);
  const { useNotificationsStore } = await import('@/foundation/failures/notifications');
  return { ...(await import('./api')), ...session, logged: () => useNotificationsStore.getState().items };
}

/** Calls with a token that is refused. It ends once the call waits for another one; time stands still from then on. */
async function refusedCall(token: string) {
  const opened = await openApi(token);
  cloud.order({ call: TRANSLATE, status: 401 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const answer = opened.api.translate.translate({ text: 'jardín' });
  answer.catch(() => undefined);
  const isWaiting = () => timers.mock.calls.some(([, ms]) => ms === 8_000);
  while (!isWaiting()) await new Promise((resolve) => setImmediate(resolve));
  timers.mockRestore();
  return { ...opened, answer };
}

test('a call whose token is refused waits for the next one, and goes out again as the same call', async () => {
  const [old, renewed] = [await tokenOf('ana@example.org'), await tokenOf('ana@example.org')];
  const { answer, setApiSessionToken } = await refusedCall(old);
  cloud.order({ call: TRANSLATE, status: 200, body: { text: 'garden' } });
  await vi.advanceTimersByTimeAsync(3_000);
  setApiSessionToken(renewed);
  await expect(answer).resolves.toEqual({ text: 'garden' });
  expect(bearers()).toEqual([`Bearer ${old}`, `Bearer ${renewed}`]);
  const [first, second] = cloud.requests.map(({ headers }) => headers['idempotency-key']);
  expect(first).toBeTruthy();
  expect(second).toBe(first);
});

test('without another token the refusal comes after eight seconds, and the next call is sent all the same', async () => {
  const { answer, api } = await refusedCall(await tokenOf('ana@example.org'));
  const settled = vi.fn();
  answer.catch(settled);
  await vi.advanceTimersByTimeAsync(7_999);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await expect(answer).rejects.toMatchObject({ status: 401 });
  vi.useRealTimers();
  cloud.order({ call: TRANSLATE, status: 200, body: {} });
  await expect(api.translate.translate({ text: 'casa' })).resolves.toEqual({});
});

test('what one person asked for is not repeated in the name of the next', async () => {
  const ana = await tokenOf('ana@example.org');
  const { answer, setApiSessionToken } = await refusedCall(ana);
  setApiSessionToken(undefined);
  setApiSessionToken(await tokenOf('ben@example.org'));
  await expect(answer).rejects.toThrow('DICTATION_ACCOUNT_CHANGED');
  expect(bearers()).toEqual([`Bearer ${ana}`]);
});

test('a renewed token that is refused again is told once, and stops all calls until there is another', async () => {
  const renewed = await tokenOf('ana@example.org');
  const { answer, api, logged, setApiSessionToken } = await refusedCall(await tokenOf('ana@example.org'));
  cloud.order({ call: TRANSLATE, status: 401 });
  setApiSessionToken(renewed);
  await expect(answer).rejects.toMatchObject({ status: 401 });
  await expect(api.usage.get()).rejects.toMatchObject({ status: 401 });
  expect(cloud.requests).toHaveLength(2);
  expect(logged().filter(({ actionId }) => actionId === 'sign-in-again')).toHaveLength(1);

  setApiSessionToken(await tokenOf('ana@example.org'));
  await expect(api.usage.get()).resolves.toMatchObject({ used: 0 });
});

test('after the sign-out only work of a captured session still carries the token', async () => {
  const token = await tokenOf('ana@example.org');
  const { api, createAccountBoundCaptureApis, currentApiTokenOwner, setApiSessionToken } = await openApi(token);
  const { backendMutation, captureBackendMutationSession, setBackendAuthToken } =
    await import('@/foundation/cloud/backend/backend-client');
  setBackendAuthToken(token);
  const session = captureBackendMutationSession();
  const { dictate } = createAccountBoundCaptureApis(currentApiTokenOwner());
  await dictate.operation('1').catch(() => undefined);
  expect(bearers()).toEqual([`Bearer ${token}`]);

  setApiSessionToken(undefined);
  setBackendAuthToken(null);
  const sentBefore = cloud.requests.length;
  await expect(dictate.operation('1')).rejects.toThrow('DICTATION_ACCOUNT_CHANGED');
  await expect(api.usage.get()).rejects.toMatchObject({ status: 401 });
  await backendMutation('signedOutCounts:report');
  await session?.mutation('userPreferences:setAppSettings', { appSettings: {} });
  expect(bearers().slice(sentBefore)).toEqual([undefined, undefined, `Bearer ${token}`]);
});

test('a build without an address sends nothing, and says what is missing', async () => {
  vi.stubEnv('VITE_API_URL', ' ');
  const send = vi.fn();
  vi.stubGlobal('fetch', send);
  const { api, pingApiHealth, transcriptAudioUrlResolver } = await openApi(await tokenOf('ana@example.org'));
  const { liveWebSocketBaseUrl } = await import('./api-routing');
  await expect(api.usage.get()).rejects.toThrow('VITE_API_URL');
  await expect(api.translate.translate({ text: 'casa' })).rejects.toThrow('VITE_API_URL');
  expect(liveWebSocketBaseUrl).toThrow('VITE_API_URL');
  expect(transcriptAudioUrlResolver('')).toBeNull();
  pingApiHealth();
  expect(send).not.toHaveBeenCalled();
});

test('a person’s own backend gets its own token, and its refusals are final', async () => {
  vi.stubEnv('VITE_LOCAL_BACKEND', 'true');
  vi.stubEnv('VITE_LOCAL_BACKEND_URL', cloud.url.replace('cloud.localhost', '127.0.0.1'));
  vi.stubEnv('VITE_LOCAL_BACKEND_TOKEN', 'local');
  vi.stubGlobal('localStorage', { getItem: () => '{"apiMode":"byok"}', setItem: () => {}, removeItem: () => {} });
  const { api, restAuthTokenFor } = await openApi(await tokenOf('ana@example.org'));
  await expect(api.usage.get()).rejects.toMatchObject({ status: 401 });
  expect(bearers()).toEqual(['Bearer local']);
  expect(restAuthTokenFor('mine')).toBe('local');
});
