/** The suggestions that are being made, for whoever shows that the assistant is at work. */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';

interface AutocompleteActivity {
  /** By the ids of the suggestions. */
  readonly requests: ReadonlyMap<string, 'generating'>;
}

export const useAutocompleteActivityStore = create<AutocompleteActivity>()(() => ({ requests: new Map() }));

export function markAutocompleteActivity(suggestionId: string, status: 'generating' | 'settled'): void {
  const requests = new Map(useAutocompleteActivityStore.getState().requests);
  if (status === 'generating') requests.set(suggestionId, status);
  else requests.delete(suggestionId);
  useAutocompleteActivityStore.setState({ requests });
}

registerAccountSteps({ reset: () => useAutocompleteActivityStore.setState({ requests: new Map() }) });
