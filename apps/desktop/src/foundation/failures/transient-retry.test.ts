/*
 * Drives transientRetry on a fake clock, with the wait named by the server mocked. The helper
 * notes when each request came, so the tests read waits and numbers of tries from those times.
 */
import { ApiError, ApiNetworkError } from '@quenvarlis/api-client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { retryAfterFromServer } from './retry-after';
import { type RetryOptions, transientRetry } from './transient-retry';

// Returns undefined unless a test sets a value, so the growing waits and the limit of ten tries
// apply by default.
vi.mock('./retry-after', () => ({ retryAfterFromServer: vi.fn() }));

beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => {
  vi.useRealTimers();
  vi.mocked(retryAfterFromServer).mockReset();
});

/** A server that gives these answers in turn, the last one for ever; tells when each request came. */
async function ask(answers: readonly number[], options?: RetryOptions) {
  const times: number[] = [];
  const request = async () => {
    // The length is read before the push, so it is the index of the current request.
    const status = answers[times.length] ?? answers.at(-1) ?? 200;
    times.push(Date.now());
    if (status !== 200) throw new ApiError(status, 'busy');
    return 'done';
  };
  // The catch is attached before the timers run; otherwise a rejection while they run would count
  // as unhandled.
  const outcome = transientRetry(request, options).catch((failure: Error) => failure.message);
  await vi.runAllTimersAsync();
  return { times, outcome: await outcome };
}

test('a busy server is asked again after about one and two seconds', async () => {
  const onRetry = vi.fn();
  const { times, outcome } = await ask([503, 503, 200], { onRetry });

  expect(outcome).toBe('done');
  expect(times).toHaveLength(3);
  const [first = 0, second = 0, third = 0] = times;
  // The spread multiplies a wait by 0.8 to 1.2: 1000 ms gives 800 to 1200, and 2000 ms gives 1600
  // to 2400.
  expect(second - first).toBeGreaterThanOrEqual(800);
  expect(second - first).toBeLessThan(1200);
  expect(third - second).toBeGreaterThanOrEqual(1600);
  expect(third - second).toBeLessThan(2400);
  expect(onRetry.mock.calls).toMatchObject([[{ retry: 1, retries: 9 }], [{ retry: 2, retries: 9 }], [null]]);
});

test('the number of tries depends on the failure', async () => {
  expect(await ask([400])).toEqual({ times: [0], outcome: 'API error 400: busy' });
  expect((await ask([400, 200], { alsoRepeat: () => true })).outcome).toBe('done');
  expect((await ask([503])).times).toHaveLength(10);

  // Holds until afterEach resets it, so the cases with the default waits have to come before this
  // line.
  vi.mocked(retryAfterFromServer).mockReturnValue(5000);
  const { times } = await ask([503]);
  expect(times).toHaveLength(3);
  // A named wait is only ever lengthened, by up to a fifth: 5000 ms becomes at most 6000.
  expect(times[1]! - times[0]!).toBeGreaterThanOrEqual(5000);
  expect(times[1]! - times[0]!).toBeLessThan(6000);
});

test('an abort ends the wait at once', async () => {
  const controller = new AbortController();
  const failing = () => Promise.reject(new ApiNetworkError('GET', '/', new Error('offline')));
  // onRetry runs just before the wait, so the signal is already aborted when the delay begins.
  const run = transientRetry(failing, { signal: controller.signal, onRetry: () => controller.abort() });
  await expect(run).rejects.toMatchObject({ name: 'AbortError' });
  expect(vi.getTimerCount()).toBe(0);
  // With the signal aborted before the first failure no wait begins, and the failure itself is
  // thrown in place of an AbortError.
  await expect(transientRetry(failing, { signal: controller.signal })).rejects.toThrow('offline');
});
