/**
 * The live line to the reactive backend, which all watched queries share. The sign-in hands its tokens to this client and
 * signs in over it; nothing else may set them.
 */
import { ConvexHttpClient } from 'convex/browser';
import { ConvexReactClient } from 'convex/react';
import { makeFunctionReference } from 'convex/server';
import type { BackendArguments } from './backend-functions';
import { backendDeploymentUrl } from './deployment-url';

let liveClient: ConvexReactClient | null = null;

export function getLiveBackendClient(): ConvexReactClient | null {
  const url = backendDeploymentUrl();
  if (url) liveClient ??= new ConvexReactClient(url, { logger: false });
  return liveClient;
}

/** For what is told before anybody signs in: no token ever goes with it. Without a backend nothing is sent. */
export async function signedOutMutation(name: string, args: BackendArguments): Promise<void> {
  const url = backendDeploymentUrl();
  if (!url) return;
  await new ConvexHttpClient(url, { logger: false }).mutation(makeFunctionReference<'mutation'>(name), args);
}
