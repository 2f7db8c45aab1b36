/** How often signing in failed on devices where nobody is signed in yet. What came is read from the requests. */
import { mutation, type BackendModule } from '../backend-module';

export const signedOutCounts: BackendModule = {
  report: mutation(() => null),
};
