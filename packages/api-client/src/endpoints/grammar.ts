/** Grammar checks, and what one would cost. */
import type { ApiClient, JsonOptions } from '../client';

/**
 * Bodies and options are handed on unchanged, and a failed call rejects with the client's own
 * error.
 */
export function createGrammarApi(client: ApiClient) {
  return {
    check: (body: object, options?: JsonOptions) => client.postJson('/v1/grammar/check', body, options),
    estimate: (body: object, options?: JsonOptions) => client.postJson('/v1/grammar/estimate', body, options),
  };
}
