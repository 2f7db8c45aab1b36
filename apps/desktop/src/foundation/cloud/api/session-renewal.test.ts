import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { renewSessionBeforeCapture, setSessionRefresh, waitForSessionRenewal } from './session-renewal';
import { setApiSessionToken } from './session-token';

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function signInFor(minutes: number): void {
  const now = Date.now() / 1_000;
  setApiSessionToken(`head.${btoa(JSON.stringify({ sub: 'ana', iat: now, exp: now + minutes * 60 }))}.signature`);
}

test('a token that ends soon is renewed once for all who ask, and a failure is only logged', async () => {
  const refresh = vi.fn(async () => Promise.reject(new Error('offline')));
  setSessionRefresh(refresh);
  signInFor(6);
  await renewSessionBeforeCapture();
  expect(refresh).not.toHaveBeenCalled();

  signInFor(4);
  await Promise.all([renewSessionBeforeCapture(undefined, undefined, 'tts'), renewSessionBeforeCapture()]);
  expect(refresh).toHaveBeenCalledTimes(1);
  expect(useNotificationsStore.getState().items).toMatchObject([
    { message: 'Session renewal before read aloud failed', context: 'api.tts', tone: 'warning', detail: 'offline' },
  ]);
});

test('nobody waits long for a renewal, and only where the token is about to end', async () => {
  const never = new Promise(() => undefined);
  signInFor(0.5);
  const waiting = waitForSessionRenewal(never);
  await vi.advanceTimersByTimeAsync(1_500);
  await expect(waiting).resolves.toBe('timeout');
  await expect(waitForSessionRenewal(Promise.reject(new Error('offline')))).resolves.toBe('renewed');
  signInFor(2 * MINUTE);
  await expect(waitForSessionRenewal(never)).resolves.toBe('skipped');
});
