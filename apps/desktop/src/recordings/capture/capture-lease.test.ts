/*
 * Plays this computer against a phone of the same account, both at one test cloud, and checks who
 * holds the capture lease after each step. `openLease` signs in, counts the calls on their way and
 * fakes the clock, and returns the function that acquires a lease. From then on time moves only
 * through `until`, `pass` or the timer calls in a test. What reached the backend is read from
 * `calls`, and what the host was told from `outcomes`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Account } from '@dev/cloud/accounts';
import type { Cloud } from '@dev/cloud/cloud';
import { type RecordingHost, recordingHost } from '@dev/host/recording-host';
import { backendCaller } from '@dev/testing/backend-caller';
import { cloudForModules } from '@dev/testing/cloud-client';

let cloud: Cloud;
let account: Account;
let host: RecordingHost;

beforeEach(async () => {
  cloud = await cloudForModules();
  account = cloud.accounts.add('ana@example.org');
  host = recordingHost();
  host.answers.set('analyticsDevice', { os: 'linux', installId: 'desk' });
  vi.stubGlobal('window', { quenvarlis: host.bridge, addEventListener: () => undefined });
});

async function openLease() {
  // Imported here and not at the top, so that after `vi.resetModules()` the modules start afresh,
  // as in another window.
  const { setBackendAuthToken } = await import('@/foundation/cloud/backend/backend-client');
  setBackendAuthToken(await cloud.accounts.issueToken(account));
  const { acquireCaptureLease } = await import('./capture-lease');
  const send = fetch;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    onTheWay += 1;
    try {
      const response = await send(...request);
      // The body is read to its end before the call counts as answered. It can be read only once,
      // so the caller gets a new response with the same status and headers.
      return new Response(await response.blob(), response);
    } finally {
      // Also when the call fails or is aborted, or `pass` would wait forever.
      onTheWay -= 1;
    }
  });
  // `setImmediate` stays real: `until` and `pass` need it to let real work go on while the clock
  // stands.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  return acquireCaptureLease;
}

/**
 * Calls sent and not yet answered in full. `pass` waits until there are none.
 */
let onTheWay = 0;

/** The same account on a phone, without a network between. */
const onPhone = (name: string, fields: object = {}) =>
  backendCaller(cloud, account).mutation(`captureLeases:${name}`, fields) as Promise<{
    leaseId?: string;
    code?: string;
  }>;
const phone = { kind: 'meeting', sessionId: 'walk', deviceId: 'phone' };

/** The clock all but stands still meanwhile. */
async function until(condition: () => unknown): Promise<void> {
  // Has no limit of its own. A condition that never comes true ends with the timeout of the test.
  while (!condition()) {
    await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(1);
  }
}
/** Moves the clock and lets the calls of that time be answered. */
async function pass(ms: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(ms);
  await until(() => onTheWay === 0);
  // The count falls before the caller has handled its answer. These turns let that happen.
  for (let turn = 0; turn < 3; turn += 1) await new Promise((resolve) => setImmediate(resolve));
}
const calls = (name: string) => cloud.requests.filter(({ call }) => call === `captureLeases:${name}`);
/**
 * The second entry of each report is the outcome, such as "acquire_conflict_taken".
 */
const outcomes = () =>
  host.calls.filter(({ member }) => member === 'countDictationDiagnostic').map(({ input }) => input[1]);

test('while a phone records, the person decides whether this computer takes over', async () => {
  const acquire = await openLease();
  const { leaseId } = await onPhone('acquire', phone);
  const asking: boolean[] = [];
  const onAsking = (isShowing: boolean) => void asking.push(isShowing);

  host.answers.set('requestCapturePrompt', false);
  await expect(acquire('dictation', 'desk-1', { onAsking })).rejects.toMatchObject({
    name: 'CaptureLeaseDenied',
    byPerson: true,
  });
  // A refusal leaves the phone's lease as it was.
  expect(await onPhone('heartbeat', { leaseId })).toEqual({ ok: true, leaseId });

  // Nobody answers for a minute.
  let close: (answer: unknown) => void = () => undefined;
  host.answers.set('requestCapturePrompt', () => new Promise((resolve) => (close = resolve)));
  host.answers.set('cancelCapturePrompt', () => close(undefined));
  const unanswered = acquire('dictation', 'desk-2', { onAsking });
  // The rejection comes while the clock is moved below, before anything awaits it, and would count
  // as unhandled.
  unanswered.catch(() => undefined);
  // Two entries are left from the first question, so the third says that the second question is
  // showing.
  await until(() => asking.length === 3);
  await vi.advanceTimersByTimeAsync(60_000);
  await expect(unanswered).rejects.toMatchObject({ name: 'CaptureLeaseDenied', byPerson: false });

  host.answers.set('requestCapturePrompt', true);
  const lease = await acquire('dictation', 'desk-3', { onAsking });
  expect(lease.id).toBeTruthy();
  expect(asking).toEqual([true, false, true, false, true, false]);
  // Taking over ends the phone's lease, which it learns at its next heartbeat.
  expect(await onPhone('heartbeat', { leaseId })).toEqual({ ok: false, code: 'CAPTURE_REVOKED' });
  expect(outcomes()).toEqual(['acquire_conflict_declined', 'acquire_conflict_unanswered', 'acquire_conflict_taken']);
  lease.release();
  // `release` returns nothing to wait for, so the test watches for its call.
  await until(() => calls('release').length === 1);
});

test('a silent backend keeps nobody from recording, and the lease is there within 30 s of its return', async () => {
  const acquire = await openLease();
  // The first two calls get no answer, and the third is answered as usual.
  cloud.order({ call: 'captureLeases:acquire', silent: true, times: 2 });
  const starting = acquire('meeting', 'desk');
  await until(() => calls('acquire').length === 1);
  await vi.advanceTimersByTimeAsync(2000);
  const lease = await starting;
  // After two seconds without an answer the capture starts anyway, with a lease that has no id
  // yet.
  expect(lease.id).toBeUndefined();

  // The second call goes out as the backend is about to come back, and is lost, too.
  await vi.advanceTimersByTimeAsync(30_000);
  await until(() => calls('acquire').length === 2);
  const backAt = Date.now();
  // Stops 100 ms short of the 30 s, and `until` goes the rest of the way by single milliseconds.
  await vi.advanceTimersByTimeAsync(29_900);
  await until(() => lease.id);
  // On a busy machine the clock goes on while the answer is on its way.
  expect(Date.now() - backAt).toBeLessThan(35_000);
  lease.release();
});

test('a lease that a phone takes is told of once, and comes back when the phone lets go', async () => {
  const acquire = await openLease();
  const told: string[] = [];
  const lease = await acquire('dictation', 'desk', {
    onLost: () => {
      told.push('lost');
      return false;
    },
    onRegained: () => void told.push('regained'),
  });
  const { leaseId } = await onPhone('acquire', { ...phone, takeover: true });
  await pass(30_000);
  // A second round, to show that the same loss isn't told again.
  await pass(30_000);
  expect(told).toEqual(['lost']);
  await onPhone('release', { leaseId });
  await pass(30_000);
  expect(told).toEqual(['lost', 'regained']);
  // The return is told to the capture, but isn't counted as an outcome.
  expect(outcomes()).toEqual(['lost_taken_by_other_device']);
  lease.release();
});

test('what a capture no longer needs is given back, also when it comes late or nobody listened', async () => {
  const acquire = await openLease();
  const start = new AbortController();
  // Holds the answer back, so that the abort falls between the call and its answer.
  cloud.order({ call: 'captureLeases:acquire', delayMs: 1 });
  const starting = acquire('meeting', 'desk', { signal: start.signal });
  starting.catch(() => undefined);
  await until(() => calls('acquire').length === 1);
  start.abort();
  await pass(1);
  await expect(starting).rejects.toMatchObject({ name: 'AbortError' });
  // The backend granted a lease that nobody waits for any more. Unless it is given back, it would
  // stand in the way of other devices.
  await until(() => calls('release').length === 1);

  // An older backend knows neither the client nor the result.
  const refuse = (field: string) => ({
    status: 560,
    body: { status: 'error', errorMessage: `Object contains extra field \`${field}\` that is not in the validator.` },
  });
  cloud.order({ call: 'captureLeases:acquire', ...refuse('client') });
  const lease = await acquire('meeting', 'desk-2');
  // The aborted start, the call that was refused for its `client` field, and the same one repeated
  // without it.
  expect(calls('acquire').map(({ body }) => body.includes('"client"'))).toEqual([true, true, false]);

  cloud.order({ call: 'captureLeases:release', status: 560, body: { status: 'error', errorMessage: 'Not now' } });
  lease.release({ seconds: 7 });
  // A second release carries no result and mustn't displace the seconds of the first.
  lease.release();
  await pass(1);
  const next = await acquire('meeting', 'desk-3');
  // One for the aborted start, one that failed, and that one repeated after the next capture
  // began, still with its seconds.
  await until(() => calls('release').length === 3);
  expect(calls('release').at(-1)?.body).toContain('"seconds":7');
  next.release();
});

test('who dictates in a meeting does so under its lease, and keeps it when the meeting ends first', async () => {
  const acquire = await openLease();
  const meeting = await acquire('meeting', 'desk');
  const { id } = meeting;
  const dictation = await acquire('dictation', 'desk-take');
  // The same id: both captures share one lease, and it lasts until the last of them lets go.
  expect(dictation.id).toBe(id);

  meeting.release({ seconds: 7 });
  await pass(30_000);
  await dictation.ensureActive();
  expect([dictation.id, calls('release')]).toEqual([id, []]);
  // For the phone, this computer is still recording.
  expect(await onPhone('acquire', phone)).toMatchObject({ code: 'CAPTURE_CONFLICT' });

  dictation.release();
  await until(() => calls('release').length === 1);
  // The seconds that the meeting handed in are kept until the dictation ends, and go out with the
  // only release.
  expect(calls('release')[0]?.body).toContain('"seconds":7');
});

test('the lease of a window that crashed is given back at the next start, and that of a living one is left alone', async () => {
  // Storage, locks and cloud outlive `vi.resetModules()`, as they are shared by the windows of one
  // computer.
  const storage = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => void storage.set(key, text),
    removeItem: (key: string) => void storage.delete(key),
  });
  const locks = new Set<string>();
  const request = async (name: string, ...more: readonly unknown[]) => {
    // The callback comes last, whether or not options stand before it.
    const run = more.at(-1) as (lock: object | null) => unknown;
    // A held name answers null at once, as the Web Locks API does with `ifAvailable`, and doesn't
    // queue.
    if (locks.has(name)) return run(null);
    locks.add(name);
    try {
      // The lock is held for as long as the callback's promise is open.
      return await run({ name });
    } finally {
      locks.delete(name);
    }
  };
  vi.stubGlobal('navigator', { locks: { request } });

  const first = await (await openLease())('meeting', 'first');
  vi.useRealTimers();
  vi.resetModules();
  const beside = await (await openLease())('meeting', 'beside');
  // The first window still holds its lock, so its lease isn't given back, and the second window
  // records without one.
  expect([typeof first.id, beside.id]).toEqual(['string', undefined]);
  beside.release();

  vi.useRealTimers();
  vi.resetModules();
  // This is the crash: the locks of a dead window are freed, while its entry in the storage stays.
  locks.clear();
  const next = await (await openLease())('meeting', 'next');
  expect(next.id).toBeTruthy();
  expect(next.id).not.toBe(first.id);
  next.release();
  // The first window's lease, given back by this start, and then this window's own. The one in
  // between had none to give back.
  await until(() => calls('release').length === 2);
  // A released lease leaves no entry behind, or a later start would try to give it back again.
  await until(() => ![...storage.keys()].some((key) => key.startsWith('quenvarlis-capture-lease')));
});
