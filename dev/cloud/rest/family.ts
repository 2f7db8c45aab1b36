/**
 * One family of REST paths stands in one module here, as a table of its routes. An answer is a web `Response`; `refuse`
 * writes the error bodies and headers that the client reads.
 */
import type { Account } from '../accounts';
import type { Cloud } from '../cloud';

export interface RestCall {
  readonly request: Request;
  /** What stands in the path where the route has a name: "/v1/transcribe/jobs/:id". */
  readonly params: Readonly<Record<string, string>>;
  /** Whose token came with the call. Without a valid one it never gets here. */
  readonly account: Account;
  readonly cloud: Cloud;
}

/** By method and path: "GET /v1/usage". */
export type RestFamily = Readonly<Record<string, (call: RestCall) => Response | Promise<Response>>>;

export function refuse(status: number, code: string, detail: string): Response {
  return Response.json({ detail, error: { code } }, { status, headers: { 'x-quenvarlis-error-code': code } });
}

/** What a family remembers. Each running cloud has its own. */
export function memory<State>(create: () => State): (cloud: Cloud) => State {
  const states = new WeakMap<Cloud, State>();
  return (cloud) => {
    const state = states.get(cloud) ?? create();
    states.set(cloud, state);
    return state;
  };
}

/** Finds what the ":id" of the path names, as long as it belongs to the caller. */
export function withOwn<Thing extends { readonly ownerId: string }>(
  thingsOf: (cloud: Cloud) => ReadonlyMap<string, Thing>,
  answer: (thing: Thing, call: RestCall) => Response | Promise<Response>,
  missingCode = 'NOT_FOUND',
) {
  return (call: RestCall) => {
    const thing = thingsOf(call.cloud).get(call.params['id'] ?? '');
    return thing?.ownerId === call.account.id
      ? answer(thing, call)
      : refuse(404, missingCode, 'There is no such thing.');
  };
}
