/**
 * For browser tests: connects the page with a cloud of its own, as the app's start does. Once a file, because the page keeps
 * its clients for as long as it lives. Modules that call the backend while they load come after it.
 */
import { afterAll, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { setAccountSession } from '@/foundation/account/account-session';
import { backendTokenOwner } from '@/foundation/cloud/backend/backend-token';
import { getLiveBackendClient } from '@/foundation/cloud/backend/live-client';
import type { Mail } from '../cloud/auth';
import type { LoggedRequest } from '../cloud/cloud';
import type { Fault } from '../cloud/faults';
import type { LiveOrder } from '../cloud/live/live-line';

export async function connectToCloud() {
  const url = await commands.startCloud();
  afterAll(() => commands.stopCloud(url));
  vi.stubEnv('VITE_API_URL', url);
  vi.stubEnv('VITE_BACKEND_URL', url);
  vi.stubEnv('VITE_BACKEND_HTTP_URL', url);
  await import('@/foundation/cloud/backend/backend-client');
  const control = (path: string, body?: string) =>
    fetch(`${url}/control/${path}`, body === undefined ? {} : { method: 'POST', body });
  return {
    url,
    /** Gives the id of the account; somebody new gets one. */
    async signIn(email: string): Promise<string> {
      const token = await (await control('token', email)).text();
      const ownerId = backendTokenOwner(token) ?? '';
      // As in the app, the live line knows the account before anything else does.
      await new Promise((known) => getLiveBackendClient()?.setAuth(() => Promise.resolve(token), known));
      await setAccountSession({ ownerId, token });
      return ownerId;
    },
    order: (fault: Fault) => control('faults', JSON.stringify(fault)),
    /** What happens to the lines over which somebody speaks. */
    orderLive: (order: LiveOrder) => control('live', JSON.stringify(order)),
    /** Nothing that was ordered goes wrong any more. */
    calm: () => control('calm', ''),
    /** The mails that the cloud would have sent, the latest last. */
    mails: async (): Promise<readonly Mail[]> => (await control('mails')).json(),
    /** The link with which the web site opens the app for somebody who signed in there. */
    handoffLink: async (email: string) =>
      `quenvarlis://auth/callback?code=${await (await control('handoff', email)).text()}`,
    /** All that this account has, by table. */
    rowsOf: async (email: string): Promise<Readonly<Record<string, readonly object[]>>> =>
      (await control('database', email)).json(),
    requests: async (): Promise<readonly LoggedRequest[]> => (await control('requests')).json(),
  };
}
