import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  currentAdminToken,
  currentApiTokenOwner,
  sessionTokenRemainingMs,
  setAdminToken,
  setApiSessionToken,
  subscribeApiTokenChange,
} from './session-token';

const MINUTE = 60_000;
const NOW = Date.UTC(2027, 0, 1);

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => {
  setApiSessionToken(undefined);
  vi.useRealTimers();
});

const tokenOf = (sub: string, claims: object = {}) => `head.${btoa(JSON.stringify({ sub, ...claims }))}.signature`;
const validFor = (fromMs: number, toMs: number) =>
  tokenOf('ana|1', { iat: (NOW + fromMs) / 1_000, exp: (NOW + toMs) / 1_000 });

test('a change of account drops the admin token, a renewed token keeps it, and each token is told once', () => {
  const told = vi.fn();
  const stop = subscribeApiTokenChange(told);
  const first = tokenOf('ana|1');
  const renewed = tokenOf('ana|2');
  const admin = { value: 'admin', owner: 'ana', expiresAt: NOW + MINUTE };

  for (const token of [first, first, renewed]) {
    setApiSessionToken(token);
    setAdminToken(admin);
  }
  expect([currentApiTokenOwner(), currentAdminToken()]).toEqual(['ana', 'admin']);
  expect(currentAdminToken(NOW + MINUTE)).toBeUndefined();

  setApiSessionToken(tokenOf('ben'));
  setApiSessionToken(first);
  expect(currentAdminToken()).toBeUndefined();
  stop();
  setApiSessionToken(undefined);
  expect(told.mock.calls.flat()).toEqual([first, renewed, tokenOf('ben'), first]);
});

test.each([
  ['on a device whose clock is right', validFor(-10 * MINUTE, 50 * MINUTE), 50],
  ['on a device whose clock is ten minutes behind', validFor(10 * MINUTE, 70 * MINUTE), 60],
  ['on a device whose clock is a day ahead', validFor(-1_440 * MINUTE, -1_380 * MINUTE), 60],
  ['of unknown lifetime', tokenOf('ana', { exp: (NOW + 5 * MINUTE) / 1_000 }), 5],
])('a token %s says how long it holds', (_, token, minutes) => {
  setApiSessionToken(token);
  expect(sessionTokenRemainingMs()).toBe(minutes * MINUTE);
  expect(sessionTokenRemainingMs(NOW + MINUTE)).toBe((minutes - 1) * MINUTE);
});

test('a token that says nothing of its time has none left to tell', () => {
  setApiSessionToken('opaque');
  expect([currentApiTokenOwner(), sessionTokenRemainingMs()]).toEqual([null, null]);
});
