/** What a sign-in remembers over the page's next start. Without storage it forgets, and nothing else happens. */
import { tryStorage } from '@/foundation/storage/try-storage';

const SIGN_UP_STARTED_KEY = 'qv.auth.signupStartedAt';
const SIGNUP_GUIDE_TTL_MS = 7 * 24 * 60 * 60 * 1_000;
const ANNOUNCE_KEY = 'qv.auth.announceAccount';

/** For the sign-in screen: it guides people who are on their way from a sign-up to the first sign-in. */
export function markSignupGuide(on: boolean): void {
  tryStorage(() => {
    if (on) localStorage.setItem(SIGN_UP_STARTED_KEY, String(Date.now()));
    else localStorage.removeItem(SIGN_UP_STARTED_KEY);
  });
}

/** Whether the person signed up in the last seven days. For the sign-in screen. */
export function signupGuidePending(now = Date.now()): boolean {
  const startedAt = tryStorage(() => Number(localStorage.getItem(SIGN_UP_STARTED_KEY))) ?? 0;
  return startedAt > 0 && now - startedAt < SIGNUP_GUIDE_TTL_MS;
}

/** The browser chose the account, so the next session tells the person once which it is. */
export function announceNextAccount(): void {
  tryStorage(() => sessionStorage.setItem(ANNOUNCE_KEY, '1'));
}

/** True once after it was marked. */
export function takeAccountAnnouncement(): boolean {
  const isMarked = tryStorage(() => sessionStorage.getItem(ANNOUNCE_KEY) !== null) ?? false;
  tryStorage(() => sessionStorage.removeItem(ANNOUNCE_KEY));
  return isMarked;
}
