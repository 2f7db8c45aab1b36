/** What the sign-in library calls. */
import type { SignInRequest } from '../../auth';
import { type BackendModule, action } from '../backend-module';

/**
 * Without a session on the account, signOut is handed an empty string rather than nothing.
 */
export const auth: BackendModule = {
  signIn: action(({ cloud }, request: SignInRequest) => cloud.auth.signIn(request)),
  signOut: action(({ cloud, account }) => cloud.auth.signOut(account.session ?? '')),
};
