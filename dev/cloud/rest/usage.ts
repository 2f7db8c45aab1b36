/** How much of the plan's allowance an account has used. */
import { type Activity, historyOf } from '../backend/functions/history';
import { memory, refuse, type RestCall, type RestFamily } from './family';

/** By account, how many pieces of work it was charged for. */
const chargesOf = memory(() => new Map<string, number>());

export const usage: RestFamily = {
  'GET /v1/usage': ({ account, cloud }) => Response.json({ used: chargesOf(cloud).get(account.id) ?? 0, limit: 1_000 }),
  'GET /v1/usage/operations/:id': ({ account, cloud, params }) => {
    const operation = operationsOf(cloud).get(`${account.id} ${params['id']}`);
    if (!operation) return refuse(404, 'OPERATION_NOT_FOUND', 'Nobody asked for this.');
    const { status, response } = operation;
    return Response.json({ status, ...(response && { response }) });
  },
};

interface Operation {
  /** Tells the request from another one. */
  readonly request: string;
  /** "closed" when it was refused. */
  readonly status: 'processing' | 'completed' | 'closed';
  readonly response?: object;
}

/** By the account and the id that the client gave. */
const operationsOf = memory(() => new Map<string, Operation>());

/** Does the work once for each id: a client that lost the answer gets the same one again. What was refused may be tried anew. */
export async function answerOnce(
  { account, cloud }: RestCall,
  id: string,
  request: string,
  work: () => Promise<object | Response>,
): Promise<Response> {
  const operations = operationsOf(cloud);
  const key = `${account.id} ${id}`;
  const known = operations.get(key);
  if (known && known.request !== request) {
    return refuse(409, 'IDEMPOTENCY_CONFLICT', 'This id belongs to another request.');
  }
  if (known?.status === 'processing') {
    return refuse(409, 'PROVIDER_OPERATION_PENDING', 'The first request is still being worked on.');
  }
  if (known?.response) return Response.json(known.response);
  operations.set(key, { request, status: 'processing' });
  const result = await work();
  if (result instanceof Response) operations.set(key, { request, status: 'closed' });
  else operations.set(key, { request, status: 'completed', response: result });
  return result instanceof Response ? result : Response.json(result);
}

/** For one piece of work, which stands in the account's history from then on. */
export function charge({ account, cloud }: RestCall, activity: Omit<Activity, 'createdAt'>): void {
  const charges = chargesOf(cloud);
  charges.set(account.id, (charges.get(account.id) ?? 0) + 1);
  historyOf(cloud.databaseOf(account)).insert({ ...activity, createdAt: cloud.now() });
}
