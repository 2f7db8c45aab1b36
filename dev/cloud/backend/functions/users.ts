/** The person's own profile. */
import { type BackendModule, mutation, query } from '../backend-module';

/**
 * Both functions work on the calling account, so neither takes an id; current hands out picked
 * fields only.
 */
export const users: BackendModule = {
  current: query(({ account: { id, email, name, createdAt } }) => ({ id, email, name, createdAt })),
  updateProfile: mutation(({ account, cloud }, { name }: { name: string }) => cloud.accounts.rename(account.id, name)),
};
