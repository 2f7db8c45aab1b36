/** Texts and selections that the assistant rewrites. */
import type { ApiClient, JsonOptions, RequestOptions } from '../client';
import { path } from './path';

export function createAiEditApi(client: ApiClient) {
  return {
    edit: (body: object, options?: JsonOptions) => client.postJson('/v1/ai-edit', body, options),
    improveSelection: (body: object, options?: JsonOptions) => client.postJson('/v1/ai-edit/selection', body, options),
    // Asks about one selection by its id, once per call; whoever waits for the result has to
    // repeat the call.
    selectionStatus: (id: string, options?: RequestOptions) =>
      client.get(path`/v1/ai-edit/selection/${id}/status`, options),
    // Takes no options, so unlike the other calls it can't be given a signal to abort it.
    confirmSelectionDelivery: (id: string) => client.postJson(path`/v1/ai-edit/selection/${id}/delivered`, {}),
  };
}
