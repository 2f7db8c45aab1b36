/** Tells what became of each suggestion. It never fails, and nobody waits for it. */
import { logErrorOnly } from '@/foundation/failures/report-error';
import { type AutocompleteEvent, completionAssistant } from './completion-assistant';

export interface Suggested {
  readonly suggestionId: string;
  readonly forced: boolean;
}

export function recordAutocompleteEvent(
  { suggestionId, forced }: Suggested,
  event: Pick<AutocompleteEvent, 'event_type'> & Partial<Pick<AutocompleteEvent, 'latency_ms' | 'reason'>>,
): void {
  const told = { suggestion_id: suggestionId, forced, latency_ms: 0, ...event };
  completionAssistant()
    .then((assistant) => assistant.tell(told))
    .catch((failure: unknown) => logErrorOnly('autocomplete.telemetry', failure));
}
