/** For tests and benchmarks: the functions of the backend in somebody's account, without a network between. */
import type { BackendCaller } from '@quenvarlis/api-client';
import { ConvexError, type Value } from 'convex/values';
import type { Account } from '../cloud/accounts';
import { type FunctionCall, runFunction } from '../cloud/backend/run-function';
import type { Cloud } from '../cloud/cloud';

export function backendCaller(cloud: Cloud, account: Account): BackendCaller {
  const run = (kind: FunctionCall['kind']) => async (name: string, args: object) => {
    const call = { kind, name, args: { ...args } as FunctionCall['args'] };
    const outcome = await runFunction(call, { cloud, account, origin: '' });
    if (outcome.ok) return outcome.value;
    // Only a failure that carries data becomes a `ConvexError`, from which the caller can read
    // that data; `null` counts as data too. One without data keeps just its message. Either way
    // the caller sees a rejected promise, never the outcome object.
    throw outcome.data === undefined ? new Error(outcome.message) : new ConvexError(outcome.data as Value);
  };
  return { query: run('query'), mutation: run('mutation') };
}
