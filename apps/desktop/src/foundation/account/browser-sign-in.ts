/**
 * Whether the person asked for a sign-in in the browser. A link that comes without it may have been sent by somebody
 * else, to sign the person in to an account that isn't theirs.
 */
import { logErrorOnly } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';

const REQUESTED_AT_KEY = 'qv.auth.browserSignInAt';
export const SIGN_IN_REQUEST_TTL_MS = 2 * 60 * 60 * 1_000;

/** For the sign-in screen, as it opens the browser. */
export function markBrowserSignIn(now = Date.now()): void {
  try {
    localStorage.setItem(REQUESTED_AT_KEY, String(now));
  } catch (error) {
    logErrorOnly('auth.browserSignIn', error);
  }
}

export function browserSignInRequested(now = Date.now()): boolean {
  const requestedAt = tryStorage(() => Number(localStorage.getItem(REQUESTED_AT_KEY))) ?? 0;
  return requestedAt > 0 && requestedAt <= now && now - requestedAt < SIGN_IN_REQUEST_TTL_MS;
}

export function forgetBrowserSignIn(): void {
  tryStorage(() => localStorage.removeItem(REQUESTED_AT_KEY));
}
