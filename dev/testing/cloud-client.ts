/** For Node tests: a cloud of their own, in which one person is signed in, and the real client that talks to it. */
import { type ApiClientOptions, createApiClient } from '@quenvarlis/api-client';
import { onTestFinished } from 'vitest';
import type { LoggedRequest } from '../cloud/cloud';
import { startCloud } from '../cloud/server';

export async function signedInClient(options: Partial<ApiClientOptions> = {}) {
  const cloud = await startCloud();
  onTestFinished(() => cloud.close());
  const token = await cloud.accounts.issueToken(cloud.accounts.add('ana@example.org'));
  // Node knows no names below "localhost".
  const baseUrl = cloud.url.replace('cloud.localhost', '127.0.0.1');
  return { cloud, client: createApiClient({ baseUrl, token, ...options }) };
}

/** The fields of a form that was sent, in their order. A file stands there with its name. */
export async function sentForm({ body, headers }: LoggedRequest): Promise<readonly (readonly [string, string])[]> {
  const form = await new Response(body, { headers }).formData();
  return [...form].map(([name, value]) => [name, typeof value === 'string' ? value : `file ${value.name}`]);
}
