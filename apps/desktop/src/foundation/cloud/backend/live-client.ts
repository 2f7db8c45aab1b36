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

/** False while the line is broken: what it told last may be old. */
export function isLiveLineThere(): boolean {
  return getLiveBackendClient()?.connectionState().isWebSocketConnected === true;
}

/** Calls back whenever the line is there again after it broke. Gives the function that ends it. */
export function onLiveLineBack(run: () => void): () => void {
  const client = getLiveBackendClient();
  if (!client) return () => undefined;
  let { isWebSocketConnected: isThere } = client.connectionState();
  return client.subscribeToConnectionState(({ isWebSocketConnected }) => {
    const isBack = isWebSocketConnected && !isThere;
    isThere = isWebSocketConnected;
    if (isBack) run();
  });
}

/** For what is told before anybody signs in: no token ever goes with it. Without a backend nothing is sent. */
export async function signedOutMutation(name: string, args: BackendArguments): Promise<void> {
  const url = backendDeploymentUrl();
  if (!url) return;
  await new ConvexHttpClient(url, { logger: false }).mutation(makeFunctionReference<'mutation'>(name), args);
}
