/*
 * Checks from inside a page that a fault ordered over the control path reaches the next matching
 * call, with its status and header.
 */
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';

test('a page reaches a cloud of its own, and orders over the control path what goes wrong there', async () => {
  const url = await commands.startCloud();
  const fault = { call: '/v1/usage', status: 429, headers: { 'x-quenvarlis-error-code': 'slow_down' } };
  await fetch(`${url}/control/faults`, { method: 'POST', body: JSON.stringify(fault) });
  const answer = await fetch(`${url}/v1/usage`);
  expect([answer.status, answer.headers.get('x-quenvarlis-error-code')]).toEqual([429, 'slow_down']);
  // An array matches only at equal length, so the calls to `/control/` must stay out of the log.
  await expect((await fetch(`${url}/control/requests`)).json()).resolves.toMatchObject([{ path: '/v1/usage' }]);
  await commands.stopCloud(url);
});
