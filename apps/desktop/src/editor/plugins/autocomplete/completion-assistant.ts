/** Whom a note asks how it could go on: the cloud, unless the page has an app that asks for it. */
import type { CursorBlock } from './cursor-block';
import type { CursorText } from './cursor-context';

export interface CompletionInput extends CursorText {
  readonly suggestionId: string;
  /** The person asked for it. */
  readonly forced: boolean;
  /** The same windows as Markdown, as far as they can be written, and the block of the caret. */
  readonly structure: () => CursorText & { readonly block: CursorBlock };
}

export interface AutocompleteEvent {
  readonly suggestion_id: string;
  readonly event_type: 'requested' | 'empty' | 'filtered' | 'shown' | 'accepted' | 'rejected';
  readonly forced: boolean;
  /** Since the request. */
  readonly latency_ms: number;
  readonly reason?: 'empty' | 'overlap' | 'literal_fact' | 'cancelled';
}

export interface CompletionAssistant {
  /** Gives the words as they came, empty ones for nothing to suggest. */
  complete(input: CompletionInput, signal: AbortSignal): Promise<unknown>;
  /** Helps to make suggestions better. No word of a note is in it. */
  tell(event: AutocompleteEvent): Promise<unknown>;
}

export const MAX_COMPLETION_TOKENS = 2_048;

let appAssistant: CompletionAssistant | undefined;

export function setCompletionAssistant(assistant: CompletionAssistant): void {
  appAssistant = assistant;
}

export async function completionAssistant(): Promise<CompletionAssistant> {
  return appAssistant ?? (await import('./cloud-assistant')).cloudAssistant;
}
