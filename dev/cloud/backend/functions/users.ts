/** The person's own profile. */
import { type BackendModule, query } from '../backend-module';

export const users: BackendModule = {
  current: query(({ account: { id, email, name, createdAt } }) => ({ id, email, name, createdAt })),
};
