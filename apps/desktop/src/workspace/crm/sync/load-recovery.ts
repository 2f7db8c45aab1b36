/** Loads everything again after a failed load, as soon as the network or the backend is back. */
import type { CrmFields, SubscribedCrmPorts } from '../store/crm-state';
import { watchSyncHead } from './sync-head';

/** Gives the function that ends it. */
export function startCrmLoadRecovery(
  { get, subscribe }: SubscribedCrmPorts,
  fetchCrm: () => Promise<void>,
): () => void {
  let endWatch: (() => void) | undefined;
  const retry = (): void => {
    const { loadError, loading } = get();
    if (loadError !== null && !loading) void fetchCrm();
  };
  const watchWhileFailed = ({ loadError }: CrmFields): void => {
    if (loadError === null) {
      endWatch?.();
      endWatch = undefined;
    } else endWatch ??= watchSyncHead(retry, () => undefined, 'crm.loadRecovery');
  };

  retry();
  watchWhileFailed(get());
  const endSubscription = subscribe((state, before) => {
    if ((state.loadError === null) !== (before.loadError === null)) watchWhileFailed(state);
  });
  window.addEventListener('online', retry);
  return () => {
    window.removeEventListener('online', retry);
    endSubscription();
    endWatch?.();
  };
}
