/** A query of the reactive backend whose result is told again after each change, whoever made it. */
import { makeFunctionReference } from 'convex/server';
import { BACKEND_NOT_CONFIGURED } from './backend-client';
import type { BackendArguments } from './backend-functions';
import { getLiveBackendClient } from './live-client';

/** Gives the function that ends the watch. */
export function watchBackendQuery(
  name: string,
  args: BackendArguments,
  onResult: (result: unknown) => void,
  onError: (failure: unknown) => void,
): () => void {
  const client = getLiveBackendClient();
  if (!client) throw new Error(BACKEND_NOT_CONFIGURED);
  const watch = client.watchQuery(makeFunctionReference<'query'>(name), args);
  const deliver = () => {
    let result: unknown;
    try {
      result = watch.localQueryResult();
    } catch (failure) {
      return onError(failure);
    }
    if (result !== undefined) onResult(result);
  };
  const stop = watch.onUpdate(deliver);
  deliver();
  return stop;
}
