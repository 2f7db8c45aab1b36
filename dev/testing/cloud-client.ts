/** For Node tests: a cloud of their own, for the real client that talks to it or for the modules of the app. */
import { type ApiClientOptions, createApiClient } from '@quenvarlis/api-client';
import { onTestFinished, vi } from 'vitest';
import type { Cloud, LoggedRequest } from '../cloud/cloud';
import { startCloud } from '../cloud/server';

/** Node knows no names below "localhost". */
const addressOf = ({ url }: Cloud) => url.replace('cloud.localhost', '127.0.0.1');

/** One person is signed in. */
export async function signedInClient(options: Partial<ApiClientOptions> = {}) {
  const cloud = await startCloud();
  onTestFinished(() => cloud.close());
  const token = await cloud.accounts.issueToken(cloud.accounts.add('ana@example.org'));
  return { cloud, client: createApiClient({ baseUrl: addressOf(cloud), token, ...options }) };
}

/** For modules that read the address while they load, so each test has to load them anew. What it stubs and spies on ends with it. */
export async function cloudForModules(): Promise<Cloud> {
  const cloud = await startCloud();
  vi.stubEnv('VITE_API_URL', addressOf(cloud));
  vi.stubEnv('VITE_BACKEND_URL', addressOf(cloud));
  vi.resetModules();
  onTestFinished(async () => {
    // Before the clock, or a spied timer would bring back the stopped one.
    vi.restoreAllMocks();
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.unstubAllEnvs();
    await cloud.close();
  });
  return cloud;
}

/** The fields of a form that was sent, in their order. A file stands there with its name. */
export async function sentForm({ body, headers }: LoggedRequest): Promise<readonly (readonly [string, string])[]> {
  const form = await new Response(body, { headers }).formData();
  return [...form].map(([name, value]) => [name, typeof value === 'string' ? value : `file ${value.name}`]);
}
