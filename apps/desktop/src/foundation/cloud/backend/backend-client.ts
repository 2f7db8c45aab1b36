/**
 * Calls the functions of the reactive backend. All calls that may write, or bring note bodies, go through a client that
 * belongs to one account: work that began for one can never write into the next.
 */
import { createLargeDocumentTransport } from '@quenvarlis/api-client';
import { ConvexHttpClient } from 'convex/browser';
import { makeFunctionReference } from 'convex/server';
import { registerAccountSteps } from '@/foundation/account/account-session';
import '@/foundation/failures/server-codes';
import { translateNow } from '@/foundation/i18n/translate';
import { isBackendDocumentsEnabled } from './backend-areas';
import { type BackendArguments, type BackendFunctions, registerBackendFunctions } from './backend-functions';
import { retryBackendCall } from './backend-retry';
import { backendTokenOwner } from './backend-token';
import { inactivityFetch } from './inactivity-fetch';
import { backendDeploymentUrl } from './deployment-url';

export const BACKEND_NOT_CONFIGURED = 'The backend deployment URL is not configured';

/** Sees every mutation, also a failed one, which ends without a result. It must not throw. */
export interface MutationObserver {
  start(name: string, args: BackendArguments): void;
  end(name: string, args: BackendArguments, result: unknown): void;
}

/** The backend as one account sees it, also after another one has signed in. */
export interface BackendSession extends BackendFunctions {
  readonly ownerId: string | null;
}

export async function backendQuery(name: string, args: BackendArguments = {}): Promise<unknown> {
  if (mayBringNoteBodies(name)) return callerOf(configured(documentsClient())).query(name, args);
  const client = configured(getBackendClient());
  return retryBackendCall('query', () => client.query(makeFunctionReference<'query'>(name), args));
}

export async function backendMutation(name: string, args: BackendArguments = {}): Promise<unknown> {
  return callerOf(configured(documentsClient())).mutation(name, args);
}

/** Runs an action of the backend. It is never repeated, and may take as long as it needs. */
export async function backendAction(name: string, args: BackendArguments = {}): Promise<unknown> {
  const client = documentsClient();
  if (!client) throw new Error(translateNow('appText.inboxUnavailable'));
  return client.action(makeFunctionReference<'action'>(name), args);
}

/** For work that outlives a change of account. Null when nobody is signed in. */
export function captureBackendMutationSession(): BackendSession | null {
  const client = token === null ? null : documentsClient();
  return client && { ownerId: backendTokenOwner(token), ...callerOf(client) };
}

const observers = new Set<MutationObserver>();

/** Tells of each change that is sent to the cloud. For the app's screens. Gives the function that ends it. */
export function observeBackendMutations(observer: MutationObserver): () => void {
  observers.add(observer);
  return () => observers.delete(observer);
}

function mayBringNoteBodies(name: string): boolean {
  return (
    name.startsWith('documents:') ||
    name === 'assistantChats:resolveEntitySnapshot' ||
    name === 'properties:editReceipt'
  );
}

/** Observers hear of a call once, however many requests it takes. */
function callerOf(client: ConvexHttpClient): BackendFunctions {
  const { query, mutation } = documentsTransport(client);
  return {
    query,
    async mutation(name, args) {
      for (const observer of observers) observer.start(name, args);
      let result: unknown;
      try {
        result = await mutation(name, args);
        return result;
      } finally {
        for (const observer of observers) observer.end(name, args, result);
      }
    },
  };
}

/** Texts of any size pass. Each request by itself is repeated where that is safe. */
function documentsTransport(client: ConvexHttpClient): BackendFunctions {
  return createLargeDocumentTransport({
    query: (name, args) =>
      retryBackendCall('query', () => client.query(makeFunctionReference<'query'>(name), { ...args })),
    mutation: (name, args) =>
      retryBackendCall('mutation', () => client.mutation(makeFunctionReference<'mutation'>(name), { ...args })),
  });
}

// The clients

let token: string | null = null;
let generalClient: ConvexHttpClient | null = null;
let accountClient: { readonly client: ConvexHttpClient; readonly ownerId: string | null } | null = null;

/** Takes each new token of the account that is signed in, and null after the sign-out. */
export function setBackendAuthToken(next: string | null): void {
  if (next === token) return;
  const owner = backendTokenOwner(next);
  if (next !== null && owner !== null && owner === accountClient?.ownerId) accountClient.client.setAuth(next);
  else accountClient = null;
  token = next;
  if (next === null) generalClient?.clearAuth();
  else generalClient?.setAuth(next);
}

/** For queries that bring no note bodies; it follows whoever is signed in. Null in a build without a backend. */
export function getBackendClient(): ConvexHttpClient | null {
  generalClient ??= newClient();
  return generalClient;
}

function documentsClient(): ConvexHttpClient | null {
  const client = accountClient?.client ?? newClient();
  if (client) accountClient ??= { client, ownerId: backendTokenOwner(token) };
  return client;
}

function newClient(): ConvexHttpClient | null {
  const url = backendDeploymentUrl();
  return url ? new ConvexHttpClient(url, { logger: false, fetch: inactivityFetch, auth: token ?? undefined }) : null;
}

function configured<Client>(client: Client | null): Client {
  if (!client) throw new Error(BACKEND_NOT_CONFIGURED);
  return client;
}

registerAccountSteps({ token: setBackendAuthToken });
if (isBackendDocumentsEnabled()) registerBackendFunctions({ query: backendQuery, mutation: backendMutation });
