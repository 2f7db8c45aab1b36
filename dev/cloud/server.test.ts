/*
 * Starts a cloud on a free port before each test and closes it afterwards, so no account, log
 * entry or fault is carried over. Requests go over real HTTP, while the clock and the faults are
 * set directly on the object, as both live in this process.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Cloud } from './cloud';
import { startCloud } from './server';

let cloud: Cloud;

beforeEach(async () => {
  cloud = await startCloud();
});
afterEach(() => cloud.close());

/** Node knows no names below "localhost". */
const local = (path: string) => cloud.url.replace('cloud.localhost', '127.0.0.1') + path;
const usage = (token: string) => fetch(local('/v1/usage'), { headers: { authorization: `Bearer ${token}` } });

test('only a token that was signed here and is still valid lets somebody in', async () => {
  const token = await cloud.accounts.issueToken(cloud.accounts.add('ana@example.org'));
  const [head, , signature] = token.split('.');
  // Head and signature are the real ones and just the payload is swapped, so the 401 has to come
  // from the signature no longer fitting.
  const forged = `${head}.${btoa('{"sub":"somebody"}')}.${signature}`;
  expect((await usage(token)).status).toBe(200);
  expect((await usage(forged)).status).toBe(401);
  cloud.moveClock(61 * 60 * 1_000);
  expect((await usage(token)).headers.get('x-quenvarlis-error-code')).toBe('unauthenticated');
  expect(cloud.requests.map(({ path }) => path)).toEqual(['/v1/usage', '/v1/usage', '/v1/usage']);
});

test('what is ordered to go wrong does, as often as it was ordered', async () => {
  const token = await cloud.accounts.issueToken(cloud.accounts.add('ana@example.org'));
  // One request takes one order, oldest first: the 503, then the cut, then the slow but whole
  // answer.
  cloud.order({ call: '/v1/usage', status: 503, body: { detail: 'later' } });
  cloud.order({ call: '/v1/usage', cutAfterBytes: 3 });
  cloud.order({ call: '/v1/usage', pauseMs: 1 });
  await expect((await usage(token)).json()).resolves.toEqual({ detail: 'later' });
  await expect(usage(token).then((answer) => answer.text())).rejects.toThrow();
  await expect((await usage(token)).json()).resolves.toMatchObject({ used: 0 });
});
