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
