/** How much of the plan's allowance an account has used. */
import type { RestFamily } from './family';

export const usage: RestFamily = {
  'GET /v1/usage': () => Response.json({ used: 0, limit: 1_000 }),
};
