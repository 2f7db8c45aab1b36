import { expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { getAccountLocalOwner } from './account-local';
import { type AccountSteps, registerAccountSteps } from './account-session';

localStorage.clear();
const cloud = await connectToCloud();
const { useAuthStore } = await import('./auth-store');
const { storeTokens } = await import('./stored-tokens');
const { startSignIn } = await import('./wiring');

test('what this device holds of an account is there before the backend knows the session, and stays', async () => {
  const code = new URL(await cloud.handoffLink('eva@example.org')).searchParams.get('code');
  const answer = await fetch(`${cloud.url}/desktop-exchange`, { method: 'POST', body: JSON.stringify({ code }) });
  const { jwt: token, refreshToken } = await answer.json();
  storeTokens({ token, refreshToken });
  const seen: string[] = [];
  const note = (step: string) => () => void seen.push(step);
  const steps = (name: string): AccountSteps => ({
    reset: note(`${name} reset`),
    recall: note(`${name} recall`),
    load: note(`${name} load`),
    retry: note(`${name} retry`),
  });
  registerAccountSteps(steps('notes'));

  // Its first answer is no better than none.
  await cloud.order({ call: 'users:current', status: 500, times: 2 });
  startSignIn();
  expect(seen).toEqual(['notes reset', 'notes recall']);
  expect(getAccountLocalOwner()).not.toBeNull();
  registerAccountSteps(steps('late'));
  await vi.waitFor(() => expect(seen).toContain('late retry'), { timeout: 10_000 });
  expect(seen.slice(2)).toEqual(['late recall', 'notes load', 'late load', 'notes retry', 'late retry']);
  expect(useAuthStore.getState().user?.id).toBe(getAccountLocalOwner());
});
