/*
 * Checks the order of steps at a change of account by logging each one with the owner in place at
 * that moment. The session module keeps its registered steps and current session from test to
 * test, so the tests depend on their order: the second uses the `notes` steps of the first, and
 * the third begins with `ana` signed in.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { getAccountLocalOwner } from './account-local';
import { type AccountSteps, registerAccountSteps, setAccountSession } from './account-session';

const session = (ownerId: string, token = `token of ${ownerId}`) => ({ ownerId, token });
const seen: string[] = [];
/**
 * Ends the latest load of `notes`; each new load replaces it.
 */
let finishLoad = () => {};

/** Writes down each step with the owner that account-local storage has at that moment. */
function recorder(name: string, load: AccountSteps['load'] = () => undefined): AccountSteps {
  const note = (step: string) => seen.push(`${name} ${step} (${getAccountLocalOwner()})`);
  return {
    token: (token) => note(`token: ${token}`),
    reset: () => note('reset'),
    load(owner) {
      note('load');
      return load(owner);
    },
    start() {
      note('start');
      return () => note('stop');
    },
    retry: () => note('retry'),
  };
}

beforeEach(() => seen.splice(0));

test('everything follows a change of account in one order', async () => {
  registerAccountSteps(recorder('notes', () => new Promise<void>((resolve) => (finishLoad = resolve))));
  const signedOut = setAccountSession(null);
  finishLoad();
  await signedOut;
  expect(seen.splice(0)).toEqual(['notes reset (null)', 'notes load (null)', 'notes start (null)']);

  const signedIn = setAccountSession(session('ana'));
  // Nothing is awaited yet: these four run within the call. Stop and token still see the old
  // owner, reset and load the new one.
  expect(seen.splice(0)).toEqual([
    'notes stop (null)',
    'notes token: token of ana (null)',
    'notes reset (ana)',
    'notes load (ana)',
  ]);
  finishLoad();
  await signedIn;
  expect(seen.splice(0)).toEqual(['notes start (ana)', 'notes retry (ana)']);

  await setAccountSession(session('ana', 'renewed'));
  expect(seen).toEqual(['notes token: renewed (ana)']);
});

test('a load that another sign-in overtook starts nothing', async () => {
  const ben = setAccountSession(session('ben'));
  // Kept because the load for `ana` overwrites `finishLoad`. Ending this one late must start
  // nothing, as the owner has changed since.
  const finishBen = finishLoad;
  const ana = setAccountSession(session('ana'));
  finishBen();
  await ben;
  expect(seen.filter((step) => step.includes('start'))).toEqual([]);
  finishLoad();
  await ana;
  expect(seen.filter((step) => step.includes('start'))).toEqual(['notes start (ana)']);
});

test('who comes late catches up, and who fails holds nobody up', async () => {
  registerAccountSteps({
    reset() {
      throw new Error('broken');
    },
  });
  registerAccountSteps(recorder('late'));
  await vi.waitFor(() => expect(seen).toContain('late retry (ana)'));
  // No reset here: catching up skips it.
  expect(seen).toEqual(['late token: token of ana (ana)', 'late load (ana)', 'late start (ana)', 'late retry (ana)']);

  const switched = setAccountSession(session('ben'));
  // Starts wait for all loads, so `switched` stays pending until that of `notes` ends.
  finishLoad();
  await switched;
  expect(seen).toContain('late reset (ben)');
  expect(useNotificationsStore.getState().items[0]?.context).toBe('account.session');
});
