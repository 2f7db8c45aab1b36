/** The reactive backend's functions over HTTP, as its client library calls them. */
import type { JSONValue } from 'convex/values';
import { fieldsOf } from '../../../apps/desktop/src/domain/unknown-value';
import type { Cloud } from '../cloud';
import { bearerToken } from '../web-http';
import type { BackendFunction } from './backend-module';
import { type FunctionCall, runFunction } from './run-function';

/** By this status the client tells a function that failed from a server that did. */
const FUNCTION_FAILED = 560;

/**
 * The path alone decides the kind. A path that isn't listed finds nothing here, and
 * `readFunctionCall` leaves such a request to its caller.
 */
const KINDS: Readonly<Record<string, BackendFunction['kind']>> = {
  '/api/query': 'query',
  '/api/mutation': 'mutation',
  '/api/action': 'action',
};

/** Undefined for a request that calls none. */
export async function readFunctionCall(request: Request): Promise<FunctionCall | undefined> {
  const kind = KINDS[new URL(request.url).pathname];
  if (!kind || request.method !== 'POST') return undefined;
  // Reads a clone, because a body can be read only once and the request itself stays readable this
  // way.
  const { path, args } = fieldsOf(await request.clone().json());
  // The arguments come as a list with one object: `args: [{ id: 'a' }]` gives `{ id: 'a' }`.
  // Anything but a list counts as no arguments.
  return { kind, name: String(path), args: (Array.isArray(args) ? args[0] : {}) as JSONValue };
}

export async function answerFunction(cloud: Cloud, request: Request, call: FunctionCall): Promise<Response> {
  const token = bearerToken(request);
  const account = await cloud.accounts.byToken(token);
  // Only a token that doesn't hold is refused here. Without a token the call goes on with no
  // account, so functions that need none still work for somebody signed out.
  if (token && !account) {
    const message =
      "Could not verify OIDC token claim. Check that the token signature is valid and the token hasn't expired.";
    return Response.json({ code: 'Unauthenticated', message }, { status: 401 });
  }
  const outcome = await runFunction(call, { cloud, account, origin: new URL(request.url).origin });
  if (outcome.ok) return Response.json({ status: 'success', value: outcome.value, logLines: [] });
  const failure = { status: 'error', errorMessage: outcome.message, errorData: outcome.data, logLines: [] };
  return Response.json(failure, { status: FUNCTION_FAILED });
}
