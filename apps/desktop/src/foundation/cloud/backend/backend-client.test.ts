import { beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { Cloud } from '@dev/cloud/cloud';
import { cloudForModules } from '@dev/testing/cloud-client';
import { backendTexts } from './backend-texts';

const GET = 'userPreferences:get';
const SET = 'userPreferences:setAppSettings';

let cloud: Cloud;

beforeEach(async () => {
  cloud = await cloudForModules();
});

const translated = (key: keyof typeof backendTexts) => backendTexts[key][0];
const openClient = () => import('./backend-client');
const tokenOf = (email: string) =>
  cloud.accounts.issueToken(cloud.accounts.byEmail(email) ?? cloud.accounts.add(email));

async function signedInClient() {
  const client = await openClient();
  client.setBackendAuthToken(await tokenOf('ana@example.org'));
  return client;
}

/** Stops the clock, and tells what the client sent and read, so that the clock moves on only after it. */
function stopClock() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const line = { sent: 0, bytesRead: 0 };
  const send = fetch;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    line.sent += 1;
    const response = await send(...request);
    const counted = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, out) {
        line.bytesRead += piece.length;
        out.enqueue(piece);
      },
    });
    return new Response(response.body?.pipeThrough(counted), response);
  });
  return line;
}

async function until(condition: () => boolean): Promise<void> {
  while (!condition()) await new Promise((resolve) => setImmediate(resolve));
  await new Promise((resolve) => setImmediate(resolve));
}

test('an answer may take minutes as long as something comes', async () => {
  const { backendQuery } = await signedInClient();
  const body = { status: 'success', value: 7 };
  cloud.order({ call: GET, status: 200, body, pauseMs: 20_000 });
  const line = stopClock();
  const answer = backendQuery(GET);
  for (let byte = 1; byte <= JSON.stringify(body).length; byte++) {
    await until(() => line.bytesRead === byte);
    vi.advanceTimersByTime(20_000);
  }
  expect(await answer).toBe(7);
});

test('thirty silent seconds end a call, which is not tried again; an action may be silent for longer', async () => {
  const { backendAction, backendQuery } = await signedInClient();
  cloud.order({ call: GET, silent: true });
  cloud.order({ call: 'assistant:think', status: 200, body: { status: 'success', value: 'done' }, delayMs: 120_000 });
  stopClock();
  const query = expect(backendQuery(GET)).rejects.toThrow(`query ${GET} timed out after 30 s`);
  const action = backendAction('assistant:think');
  await until(() => cloud.requests.length === 2);
  vi.advanceTimersByTime(30_000);
  await query;
  vi.advanceTimersByTime(90_000);
  expect(await action).toBe('done');
  expect(cloud.requests).toHaveLength(2);
});

test('what the backend refuses for now is tried again after 0.8 and 2 seconds', async () => {
  const { backendMutation } = await signedInClient();
  cloud.order({ call: SET, status: 503, body: { message: 'Too busy. Try again later.' }, times: 2 });
  const line = stopClock();
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const answer = backendMutation(SET, { appSettings: {} });
  for (const [sent, wait] of [800, 2_000].entries()) {
    await until(() => timers.mock.calls.some(([, ms]) => ms === wait));
    vi.advanceTimersByTime(wait - 1);
    await until(() => true);
    expect(line.sent).toBe(sent + 1);
    vi.advanceTimersByTime(1);
  }
  await answer;
  expect(cloud.requests).toHaveLength(3);
});

test('a token that ran out while the computer slept is renewed, and the call goes out again', async () => {
  const { backendMutation, backendQuery, setBackendAuthToken } = await openClient();
  const { setSessionRefresh } = await import('@/foundation/cloud/api/session-renewal');
  const { isRefusedCall } = await import('./backend-retry');
  const ana = cloud.accounts.add('ana@example.org');
  const old = await cloud.accounts.issueToken(ana, { lifetimeMs: -60_000 });
  setBackendAuthToken(old);
  setSessionRefresh(async () => {
    const next = await cloud.accounts.issueToken(ana);
    setBackendAuthToken(next);
    return next;
  });
  await backendMutation(SET, { appSettings: { a: 1 } });
  expect(await backendQuery(GET)).toMatchObject({ appSettings: { a: 1 } });

  // Where none can be had, nobody takes the edit for one that the backend won't have.
  setSessionRefresh(async () => null);
  setBackendAuthToken(old);
  const failure = await backendMutation(SET, { appSettings: { a: 2 } }).catch((reason: unknown) => reason);
  expect([String(failure), isRefusedCall(failure)]).toEqual([expect.stringContaining('Unauthenticated'), false]);
});

test('after a lost connection a query goes out again, and a mutation never', async () => {
  const { backendMutation, backendQuery } = await signedInClient();
  cloud.order({ call: SET, cutAfterBytes: 0 });
  await expect(backendMutation(SET, { appSettings: {} })).rejects.toThrow();
  expect(cloud.requests).toHaveLength(1);

  const send = vi.fn(fetch).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  vi.stubGlobal('fetch', send);
  expect(await backendQuery(GET)).toMatchObject({ appSettings: {} });
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(backendMutation(SET, { appSettings: {} })).rejects.toThrow('Failed to fetch');
  expect(send).toHaveBeenCalledTimes(3);
});

test('an upload lands in the account that began it, whoever signs in meanwhile', async () => {
  const { captureBackendMutationSession, setBackendAuthToken } = await signedInClient();
  const { uploadFileToBackendStorage, uploadToBackendStorage } = await import('./backend-storage');
  const filesOf = (email: string) => {
    const account = cloud.accounts.byEmail(email);
    return account && cloud.databaseOf(account).table('files').all();
  };
  const session = captureBackendMutationSession();
  if (!session) throw new Error('Nobody is signed in.');
  expect(session.ownerId).toBe(cloud.accounts.byEmail('ana@example.org')?.id);
  cloud.moveClock(61 * 60 * 1_000);
  setBackendAuthToken(await tokenOf('ana@example.org'));

  cloud.order({ call: '/api/storage/upload', delayMs: 50 });
  const upload = uploadToBackendStorage(session.mutation, new Blob(['Hello']), 'text/plain');
  await until(() => cloud.requests.some(({ path }) => path === '/api/storage/upload'));
  setBackendAuthToken(await tokenOf('ben@example.org'));
  const { storageId, url } = await upload;
  expect(filesOf('ana@example.org')).toMatchObject([{ storageId }]);
  expect(filesOf('ben@example.org')).toEqual([]);
  const stored = await fetch(url);
  expect([stored.headers.get('content-type'), await stored.text()]).toEqual(['text/plain', 'Hello']);

  await uploadFileToBackendStorage(new Blob(['of Ben']));
  expect(filesOf('ben@example.org')).toHaveLength(1);
  setBackendAuthToken(null);
  expect(captureBackendMutationSession()).toBeNull();
});

test('people read why a file finds no room', async () => {
  await signedInClient();
  const { uploadFileToBackendStorage } = await import('./backend-storage');
  const { StorageLimitError } = await import('./storage-limit-error');
  const { useNotificationsStore } = await import('@/foundation/failures/notifications');
  const fail = (errorMessage: string) => ({ status: 560, body: { status: 'error', errorMessage, logLines: [] } });
  const commit = (value: object) => ({ call: 'files:commitUpload', status: 200, body: { status: 'success', value } });
  const upload = () => uploadFileToBackendStorage(new Blob(['Hello']));

  cloud.order({ call: 'files:prepareUpload', ...fail('Uncaught Error: STORAGE_QUOTA_EXCEEDED at handler') });
  await expect(upload()).rejects.toThrow(new StorageLimitError(translated('almacenamiento.error.full')));
  cloud.order(commit({ error: 'STORAGE_FILE_TOO_LARGE' }));
  await expect(upload()).rejects.toThrow(new StorageLimitError(translated('almacenamiento.error.fileTooLarge')));
  cloud.order(commit({ error: 'Upload not found' }));
  await expect(upload()).rejects.toThrow('Upload not found');
  cloud.order({ call: '/api/storage/upload', status: 413 });
  await expect(upload()).rejects.toThrow('upload_http_413');

  const storage = { warn: true, full: false, used_bytes: 95, limit_bytes: 100 };
  cloud.order(commit({ url: 'a', storage: { ...storage, full: true } }));
  cloud.order({ ...commit({ url: 'b', storage }), times: 2 });
  for (let i = 0; i < 3; i++) await upload();
  const shown = useNotificationsStore.getState().items.map(({ message, tone }) => [message, tone]);
  expect(shown).toEqual([['Your cloud storage is 95% full', 'warning']]);
});

test('who watches a query hears what another device changed', async () => {
  vi.stubGlobal('WebSocket', WebSocket);
  const { backendMutation } = await signedInClient();
  const { getLiveBackendClient } = await import('./live-client');
  const { watchBackendQuery } = await import('./watch-query');
  // As the sign-in does.
  getLiveBackendClient()?.setAuth(() => tokenOf('ana@example.org'));
  const heard: unknown[] = [];
  const failures: unknown[] = [];
  const stop = watchBackendQuery(
    'userPreferences:favorites',
    {},
    (ids) => heard.push(ids),
    (failure) => failures.push(failure),
  );
  await vi.waitFor(() => expect(heard).toEqual([[]]));
  await backendMutation('userPreferences:applyFavoriteOps', { ops: [{ type: 'add', id: 'garden' }] });
  await vi.waitFor(() => expect(heard).toEqual([[], ['garden']]));
  stop();

  const end = watchBackendQuery('crm:unknown', {}, vi.fn(), (failure) => failures.push(failure));
  await vi.waitFor(() => expect(String(failures[0])).toContain('Could not find public function'));
  end();
  await getLiveBackendClient()?.close();
});

test('without an address everything stays here', async () => {
  vi.stubEnv('VITE_BACKEND_URL', '');
  const send = vi.fn();
  vi.stubGlobal('fetch', send);
  const client = await signedInClient();
  const { isBackendDocumentsEnabled } = await import('./backend-areas');
  const { backendFunctions, fireAndForgetCloudMutation } = await import('./backend-functions');
  const { watchBackendQuery } = await import('./watch-query');
  fireAndForgetCloudMutation(SET, { appSettings: {} });
  await expect(client.backendQuery(GET)).rejects.toThrow('not configured');
  await expect(client.backendMutation(SET)).rejects.toThrow('not configured');
  await expect(client.backendAction('assistant:think')).rejects.toThrow(translated('appText.inboxUnavailable'));
  expect(() => watchBackendQuery(GET, {}, vi.fn(), vi.fn())).toThrow('not configured');
  expect([client.getBackendClient(), client.captureBackendMutationSession(), backendFunctions()]).toEqual([
    null,
    null,
    null,
  ]);
  expect(isBackendDocumentsEnabled()).toBe(false);
  expect(send).not.toHaveBeenCalled();
});
