/** How much somebody has used of what the plan allows. */
import type { ApiClient } from '../client';

export function createUsageApi(client: ApiClient) {
  return {
    get: () => client.get('/v1/usage'),
  };
}
