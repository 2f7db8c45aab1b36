/** The history of dictations, with those that were cancelled. */
import type { ApiClient } from '../client';
import { path } from './path';

export function createHistoryApi(client: ApiClient) {
  return {
    list: (limit = 50) => client.get(path`/v1/history?limit=${limit}`),
    recordDictationCancel: (body: object) => client.postJson('/v1/history/dictation-cancel', body),
  };
}
