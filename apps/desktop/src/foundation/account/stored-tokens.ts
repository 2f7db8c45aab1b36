/**
 * The tokens where the sign-in library keeps them between two starts: under a name of its own and the letters and digits
 * of the deployment's address. What is written here counts from the next start on.
 */
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { tryStorage } from '@/foundation/storage/try-storage';

const TOKEN = '__convexAuthJWT';
const REFRESH_TOKEN = '__convexAuthRefreshToken';

export interface SignInTokens {
  readonly token: string;
  readonly refreshToken: string;
}

const keyOf = (name: string) => `${name}_${(backendDeploymentUrl() ?? '').replace(/[^a-zA-Z0-9]/g, '')}`;

export function storeTokens({ token, refreshToken }: SignInTokens): void {
  localStorage.setItem(keyOf(TOKEN), token);
  localStorage.setItem(keyOf(REFRESH_TOKEN), refreshToken);
}

/** The token kept on this device; it may have run out. */
export function storedToken(): string | null {
  return tryStorage(() => localStorage.getItem(keyOf(TOKEN))) ?? null;
}

export function hasStoredSession(): boolean {
  return !!tryStorage(() => localStorage.getItem(keyOf(REFRESH_TOKEN)));
}

export function forgetTokens(): void {
  for (const name of [TOKEN, REFRESH_TOKEN]) {
    tryStorage(() => localStorage.removeItem(keyOf(name)));
  }
}

/** Runs the step while no window renews its tokens. The answer to a renewal would bring back a session that has ended. */
export async function afterRenewal(step: () => Promise<void>): Promise<void> {
  // The library takes this lock, too. Pages without a secure origin have none.
  if ('locks' in navigator) await navigator.locks.request(REFRESH_TOKEN, step);
  else await step();
}
