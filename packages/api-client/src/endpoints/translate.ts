/** Translation of texts. */
import type { ApiClient, JsonOptions } from '../client';

/**
 * Body and options go on to `postJson` unchanged; nothing is checked or defaulted here.
 */
export function createTranslateApi(client: ApiClient) {
  return {
    translate: (body: object, options?: JsonOptions) => client.postJson('/v1/translate', body, options),
  };
}
