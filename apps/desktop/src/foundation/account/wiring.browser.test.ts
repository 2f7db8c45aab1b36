import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { registerAccountSteps } from './account-session';

localStorage.clear();
const cloud = await connectToCloud();
const { backendQuery, captureBackendMutationSession } = await import('@/foundation/cloud/backend/backend-client');
const { currentApiTokenOwner } = await import('@/foundation/cloud/api/session-token');
const { useAuthStore } = await import('./auth-store');
const { receiveAppLink, startSignIn } = await import('./wiring');

const EVA = 'eva@example.org';
const PASSWORD = 'correct horse';
const store = useAuthStore.getState;
const seen: string[] = [];

const note = (step: string) => (whom: string | null) => void seen.push(`${step} ${whom === null ? 'nobody' : 'Eva'}`);
registerAccountSteps({
  token: note('token of'),
  reset: note('reset for'),
  load: note('load for'),
  start: (owner) => {
    note('start for')(owner);
    return () => note('stop for')(owner);
  },
});

startSignIn();
await vi.waitFor(() => expect(store().loading).toBe(false));

beforeEach(() => seen.splice(0));

test('an address is confirmed without signing in; each change of account runs in one order', async () => {
  await store().signUp(EVA, PASSWORD);
  await receiveAppLink((await cloud.mails()).at(-1)?.link ?? '');
  expect(store()).toMatchObject({ verifiedEmail: EVA, user: null, loading: false, error: null });
  expect(seen).toEqual([]);

  // The library renews a new token at once. That is still under way when the next test signs out.
  await cloud.order({ call: 'auth:signIn', pauseMs: 1, times: 2 });
  await store().signIn(EVA, PASSWORD);
  await vi.waitFor(() => expect(store().user?.email).toBe(EVA));
  await vi.waitFor(() => expect(seen).toContain('start for Eva'));
  expect(seen.slice(0, 5)).toEqual([
    'stop for nobody',
    'token of Eva',
    'reset for Eva',
    'load for Eva',
    'start for Eva',
  ]);
  expect(store()).toMatchObject({ loading: false, user: { id: currentApiTokenOwner() } });
});

test('after the sign-out only work that was under way still carries the old token', async () => {
  const underWay = captureBackendMutationSession();
  await store().signOut();
  expect(store()).toMatchObject({ user: null, session: null, loading: false, error: null });
  expect(currentApiTokenOwner()).toBeNull();

  const before = (await cloud.requests()).length;
  await underWay?.mutation('userPreferences:setGrammarCheck', { grammarCheck: true });
  await expect(backendQuery('userPreferences:get')).rejects.toThrow('Not authenticated');
  const sent = (await cloud.requests()).slice(before);
  const withToken = sent.filter(({ headers }) => headers['authorization']);
  expect(withToken.map(({ call }) => call)).toEqual(['userPreferences:setGrammarCheck']);
  expect(seen.filter((step) => !step.startsWith('token of Eva'))).toEqual([
    'stop for Eva',
    'token of nobody',
    'reset for nobody',
    'load for nobody',
    'start for nobody',
  ]);
});

test('a sign-out that the cloud doesn’t answer ends all the same, and somebody can sign in again', async () => {
  await store().signIn(EVA, PASSWORD);
  await vi.waitFor(() => expect(store().user?.email).toBe(EVA));
  await cloud.order({ call: 'auth:signOut', silent: true });
  await store().signOut();
  expect(store()).toMatchObject({ user: null, loading: false });
  expect(Object.keys(localStorage).filter((key) => key.startsWith('__convexAuth'))).toEqual([]);

  const before = (await cloud.requests()).length;
  await store().signIn(EVA, PASSWORD);
  await vi.waitFor(() => expect(store().user?.email).toBe(EVA));
  await vi.waitFor(async () => {
    const renewals = (await cloud.requests()).slice(before).filter(({ method }) => method === 'POST');
    expect(renewals.map(({ call }) => call)).toContain('auth:signIn');
  });
});
