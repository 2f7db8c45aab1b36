import { ApiError } from '@quenvarlis/api-client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAuthRetryHook, createRejectionGate, isSessionGoneError } from './cloud-auth-retry';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const refusal = (code = '') => new ApiError(401, 'Sign in', code);

/** A hook whose token never changes by itself. */
function setUp(forceRefresh?: () => Promise<string | null | undefined>) {
  const report = vi.fn();
  const onRefreshError = vi.fn();
  const hook = createAuthRetryHook({
    isLocalApi: false,
    getToken: () => 'old',
    subscribeTokenChange: () => () => {},
    forceRefresh,
    onRefreshError,
    rejectionGate: createRejectionGate(report),
  });
  return { hook, report, onRefreshError };
}

test('where nobody is signed in any more, the refusal says so and is remembered for five minutes', async () => {
  const { hook, report } = setUp(async () => undefined);
  const first = refusal();
  const run = vi.fn(async () => Promise.reject(first));
  await expect(hook(run)).rejects.toBe(first);
  expect(isSessionGoneError(first)).toBe(true);
  await expect(hook(run)).rejects.toBe(first);
  expect(run).toHaveBeenCalledTimes(1);

  vi.advanceTimersByTime(300_000);
  await expect(hook(run)).rejects.toBe(first);
  expect(run).toHaveBeenCalledTimes(2);
  expect(report).toHaveBeenCalledTimes(1);
});

test.each([
  ['another status', new ApiError(503, 'Busy')],
  ['a refusal with a reason of its own', refusal('DEVICE_BLOCKED')],
])('%s of the second attempt is not remembered', async (_, second) => {
  const { hook, report } = setUp(async () => 'new');
  const run = vi.fn(async () => 'done');
  run.mockRejectedValueOnce(refusal()).mockRejectedValueOnce(second);
  await expect(hook(run)).rejects.toBe(second);
  await expect(hook(run)).resolves.toBe('done');
  expect(report).not.toHaveBeenCalled();
});

test('a renewal that fails or hangs costs no more than its time', async () => {
  const offline = new Error('offline');
  const failing = setUp(() => Promise.reject(offline));
  const hanging = setUp(() => new Promise(() => {}));
  const answers = [failing, hanging].map(({ hook }) => hook(() => Promise.reject(refusal())));
  const settled = Promise.allSettled(answers);
  await vi.advanceTimersByTimeAsync(16_000);
  expect((await settled).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(failing.onRefreshError).toHaveBeenCalledWith(offline);
});
