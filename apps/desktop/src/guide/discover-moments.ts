/**
 * Moments in which the product could show a person an easier way. Whoever notices one reports it here; the discovery of
 * features, once it is loaded, registers to hear of them. Reporting never fails: it happens while a person writes.
 */
import { logErrorOnly } from '@/foundation/failures/report-error';

export type DiscoverMoment =
  | 'wikilink'
  | 'big_undo'
  | 'long_typing'
  | 'copy_text'
  | 'autocomplete_shown'
  | 'autocomplete_accepted';

type Listener = (moment: DiscoverMoment) => void;

let listener: Listener | undefined;

export function recordDiscoverMoment(moment: DiscoverMoment): void {
  try {
    listener?.(moment);
  } catch (failure) {
    logErrorOnly('onboarding.moment', failure);
  }
}

export function registerDiscoverListener(next?: Listener): void {
  listener = next;
}
