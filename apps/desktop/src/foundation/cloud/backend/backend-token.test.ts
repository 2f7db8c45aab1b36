import { expect, test } from 'vitest';
import { backendTokenExpiresAt, backendTokenLifetimeMs, backendTokenOwner } from './backend-token';

const tokenOf = (payload: string) =>
  `head.${btoa(payload).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')}.x`;

test.each([
  [tokenOf('{"sub":"user1|s9","iat":1000,"exp":4600}'), 'user1', 4_600_000, 3_600_000],
  // Its encoded form holds both letters that such tokens write differently.
  [tokenOf('{"sub":"user>>>???","exp":"4600"}'), 'user>>>???', null, null],
  [tokenOf('{"sub":"|s9","exp":4600}'), null, 4_600_000, null],
  [tokenOf('["sub"]'), null, null, null],
  [tokenOf('{"sub":'), null, null, null],
  [tokenOf('{"sub":"user1"}').replace('.x', ''), null, null, null],
  ['head.%%%.x', null, null, null],
  [null, null, null, null],
])('of the token %s the owner is %s', (token, owner, expiresAt, lifetime) => {
  expect([backendTokenOwner(token), backendTokenExpiresAt(token), backendTokenLifetimeMs(token)]).toEqual([
    owner,
    expiresAt,
    lifetime,
  ]);
});
