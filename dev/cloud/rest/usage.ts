/** How much of the plan's allowance an account has used. */
import { type Activity, historyOf } from '../backend/functions/history';
import { memory, type RestCall, type RestFamily } from './family';

/** By account, how many pieces of work it was charged for. */
const chargesOf = memory(() => new Map<string, number>());

export const usage: RestFamily = {
  'GET /v1/usage': ({ account, cloud }) => Response.json({ used: chargesOf(cloud).get(account.id) ?? 0, limit: 1_000 }),
};

/** For one piece of work, which stands in the account's history from then on. */
export function charge({ account, cloud }: RestCall, activity: Omit<Activity, 'createdAt'>): void {
  const charges = chargesOf(cloud);
  charges.set(account.id, (charges.get(account.id) ?? 0) + 1);
  historyOf(cloud.databaseOf(account)).insert({ ...activity, createdAt: cloud.now() });
}
