/** Actions of stores that hold what belongs to one account. What ends after a change of account must leave such a store alone. */
import { abortError } from '@quenvarlis/api-client';
import { runStoreAction } from '@/foundation/failures/store-action';
import { getAccountLocalGeneration } from './account-local';

/** Gives what tells whether the account is still the one of now. */
export function followAccount(): () => boolean {
  const generation = getAccountLocalGeneration();
  return () => generation === getAccountLocalGeneration();
}

/** Gives what throws once the work was given up, or somebody else has signed in. */
export function ownerCheck(signal?: AbortSignal): () => void {
  const isOurs = followAccount();
  return () => {
    if (signal?.aborted || !isOurs()) throw abortError();
  };
}

interface AccountActionOptions {
  /** Failures that the caller deals with: they are neither reported nor shown. */
  readonly handled?: (failure: unknown) => boolean;
}

/** Reports what fails, and lets the caller know. `isOurs` is false once the account has changed. */
export function runAccountAction<Result>(
  context: string,
  run: (isOurs: () => boolean) => Promise<Result>,
  setState: (change: { readonly error: string | null }) => void,
  options?: AccountActionOptions,
): Promise<Result> {
  const isOurs = followAccount();
  return runStoreAction(
    context,
    () => run(isOurs),
    (change) => isOurs() && setState(change),
    options,
  );
}
