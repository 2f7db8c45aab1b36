/** What an account was charged for, the latest first. */
import { type BackendModule, query } from '../backend-module';
import { historyOf } from './history';

export const usage: BackendModule = {
  listEvents: query(({ db }, { limit = 50 }: { limit?: number }) =>
    historyOf(db)
      .all()
      .toReversed()
      .slice(0, limit)
      .map(({ _id, module, createdAt }) => ({ _id, module, createdAt })),
  ),
};
