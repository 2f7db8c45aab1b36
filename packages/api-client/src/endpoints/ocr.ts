/** Reads the text in a picture of a screen. */
import type { ApiClient, JsonOptions } from '../client';

export function createOcrApi(client: ApiClient) {
  return {
    screen: (body: object, options?: JsonOptions) => client.postJson('/v1/ocr/screen', body, options),
  };
}
