/*
 * Drives signing in through the browser against a test cloud, which makes the links, records
 * requests and fails on order. Before each test the storage, notifications and sign-in store start
 * anew, with a browser sign-in marked as asked for, so that a link counts unless the test removes
 * that mark. Every exchange here is refused or never reached, and the outcome is read from the
 * store's error and kept code, the number of exchanges and the counts in local storage.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { Fault } from '@dev/cloud/faults';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { setAccountLocalOwner, writeAccountLocal } from './account-local';
import { useAuthStore } from './auth-store';
import { markBrowserSignIn } from './browser-sign-in';
import { NO_EMAIL_PLACEHOLDER, createBackendSession } from './session-record';
import { flushSignedOutCounts } from './signed-out-counts';
import { storeTokens } from './stored-tokens';

const cloud = await connectToCloud();
const store = useAuthStore.getState;
const ANA = 'ana@example.org';
const EXCHANGE = '/desktop-exchange';

/**
 * The cloud's record isn't emptied between tests, so a test compares with a number it took
 * earlier.
 */
const exchanges = async () => (await cloud.requests()).filter(({ call }) => call === EXCHANGE).length;
const counted = () => JSON.parse(localStorage.getItem('qv.signedOutCounts.v1') ?? '{}').counted ?? {};
/** Never a success: that would load the test's own page anew. */
const refuseNext = (fault: Omit<Fault, 'call'> = { status: 500 }) => cloud.order({ call: EXCHANGE, ...fault });

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  useNotificationsStore.getState().clear();
  // A link that comes during loading is set aside if a session is stored, so loading has to be off
  // for an exchange to start at once.
  useAuthStore.setState({ ...useAuthStore.getInitialState(), loading: false });
  // Has to follow the clearing, since the mark lives in local storage. Without it a link that
  // wasn't pasted fails before any exchange.
  markBrowserSignIn();
});

test('the person learns why a code was refused, and each reason is counted', async () => {
  const replaced = await cloud.handoffLink(ANA);
  // A second code for the same person makes the first one "replaced".
  const latest = await cloud.handoffLink(ANA);
  await store().handleDesktopAuthCallback(replaced);
  expect(store()).toMatchObject({ handoffProblem: 'replaced', loading: false, pendingHandoffCode: null });
  expect(store().error).toBe('There is a newer code. Use the one from the last message.');

  // Moves only the cloud's clock, by 11 minutes or 660,000 ms: the code expires there, while the
  // mark in this page stays fresh.
  await fetch(`${cloud.url}/control/clock`, { method: 'POST', body: String(11 * 60_000) });
  await store().handleDesktopAuthCallback(latest);
  expect(store().handoffProblem).toBe('expired');

  for (let i = 0; i < 4; i++) await store().handleDesktopAuthCallback('quenvarlis://auth/callback?code=unknown');
  expect(store()).toMatchObject({ error: 'The code is wrong or has expired.', handoffProblem: null });
  // The person reads the same words for both, but 503 is counted as "server" and 404 as "other".
  for (const status of [503, 404]) {
    await refuseNext({ status });
    await store().handleDesktopAuthCallback(latest);
    expect(store().error).toBe('Signing in did not work. Start again.');
  }
  // A blank code, a wrong scheme and no link at all fail while the link is read, so the cloud is
  // never asked.
  for (const link of ['quenvarlis://auth/callback?code=%20', 'https://auth/callback?code=1', 'no link']) {
    await store().handleDesktopAuthCallback(link);
  }
  const once = { failed_replaced: 1, failed_expired: 1, failed_server: 1, failed_other: 1 };
  // Four unknown codes were tried, yet "refused" stands at 3: the count of a reason stops there.
  expect(counted()).toEqual({ ...once, failed_refused: 3, failed_invalid_link: 3 });

  flushSignedOutCounts();
  await vi.waitFor(async () => {
    const report = (await cloud.requests()).find(({ call }) => call === 'signedOutCounts:report');
    // The report goes out without a sign-in, so it carries no account.
    expect(report?.headers['authorization']).toBeUndefined();
    const [args] = JSON.parse(report?.body ?? '{}').args;
    expect(args).toEqual({
      os: 'linux',
      appVersion: expect.stringMatching(/^\d/),
      install: expect.stringMatching(/^[\da-f]{32}$/),
      counts: counted(),
    });
  });
});

test('after a lost network the code is kept for another try', async () => {
  const link = await cloud.handoffLink(ANA);
  const tries = vi.spyOn(window, 'fetch');
  vi.stubEnv('VITE_BACKEND_HTTP_URL', 'http://127.0.0.1:9');
  // The second link finds an exchange running and is dropped. The three requests are the first
  // link's: one try, then two more after 700 and 1,800 ms.
  await Promise.all([store().handleDesktopAuthCallback(link), store().handleDesktopAuthCallback(`${link}2`)]);
  expect(tries).toHaveBeenCalledTimes(3);
  expect(store()).toMatchObject({ pendingHandoffCode: new URL(link).searchParams.get('code'), loading: false });

  vi.stubEnv('VITE_BACKEND_HTTP_URL', cloud.url);
  // A status of 500 is an answer, unlike a lost network, so the code is given up and not kept
  // again.
  await refuseNext();
  await store().retryDesktopHandoff();
  expect(store()).toMatchObject({ pendingHandoffCode: null, error: 'Signing in did not work. Start again.' });
});

test('a link that comes while a session is restored waits for it, and stays a pasted one', async () => {
  const before = await exchanges();
  // Without the mark only "pasted" lets the link through. Were that option lost during the wait,
  // the link would fail as not requested and no exchange would follow.
  localStorage.removeItem('qv.auth.browserSignInAt');
  // Loading alone doesn't make a link wait; there must also be stored tokens to restore a session
  // from.
  storeTokens({ token: 'old', refreshToken: 'old' });
  store().setLoading(true);
  const { handleDesktopAuthCallback } = store();
  await handleDesktopAuthCallback(await cloud.handoffLink(ANA), { pasted: true });
  expect(await exchanges()).toBe(before);
  // Ordered before loading ends, because that sets the waiting link going.
  await refuseNext();
  store().setLoading(false);
  await vi.waitFor(() => expect(store().error).toBe('Signing in did not work. Start again.'));
  expect(await exchanges()).toBe(before + 1);
});

test.each([
  [ANA, `already signed in as ${ANA}.`],
  [undefined, 'already signed in. We kept'],
])('a link for somebody who is signed in (%s) changes nothing', async (email, words) => {
  const before = await exchanges();
  const session = createBackendSession({ id: 'ana', email }, 'token');
  store().setSession(session);
  // Even a pasted link stops at the signed-in person: the code isn't exchanged, and a notification
  // tells of it instead of an error.
  await store().handleDesktopAuthCallback(await cloud.handoffLink('ben@example.org'), { pasted: true });
  expect(store()).toMatchObject({ session, error: null, user: { email: email ?? NO_EMAIL_PLACEHOLDER } });
  expect(useNotificationsStore.getState().items.map(({ message }) => message)).toEqual([
    expect.stringContaining(words),
  ]);
  expect(await exchanges()).toBe(before);
});

test('one person who keeps usage statistics to themselves is enough to count nobody on the device', async () => {
  setAccountLocalOwner('ben');
  writeAccountLocal('quenvarlis-settings', '{"shareUsageStats":false}');
  // Ben's choice stays stored under his account after he is gone, and it still holds when nobody
  // is signed in. Otherwise the bad link below would count as one "failed_invalid_link".
  setAccountLocalOwner(null);
  await store().handleDesktopAuthCallback('no link');
  expect(counted()).toEqual({});
});
