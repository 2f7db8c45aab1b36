import { expect, test, vi } from 'vitest';
import { writeAccountLocal } from '@/foundation/account/account-local';
import { storeTokens } from '@/foundation/account/stored-tokens';
import { isByokApiMode } from './local-backend';

const SETTINGS = 'quenvarlis-settings';
const tokenOf = (owner: string) => `head.${btoa(JSON.stringify({ sub: `${owner}|session` }))}.signature`;

test('a start asks the settings of whose session lies here, also when another one’s could not leave their place', () => {
  vi.stubEnv('VITE_LOCAL_BACKEND', 'true');
  localStorage.setItem('quenvarlis-account-local-data-owner-v1', 'ana');
  localStorage.setItem(SETTINGS, '{"apiMode":"byok"}');
  const chosenBy = (owner: string) => {
    storeTokens({ token: tokenOf(owner), refreshToken: 'r' });
    return isByokApiMode();
  };
  expect([isByokApiMode(), chosenBy('ben'), chosenBy('ana')]).toEqual([true, false, true]);
  writeAccountLocal(SETTINGS, '{"apiMode":"byok"}', 'ben');
  expect(chosenBy('ben')).toBe(true);
});
