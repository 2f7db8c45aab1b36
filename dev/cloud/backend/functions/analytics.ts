/** How often features were used. What came is read from the requests. */
import { mutation, type BackendModule } from '../backend-module';

export const analytics: BackendModule = {
  report: mutation(() => null),
};
