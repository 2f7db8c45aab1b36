/**
 * Renews the session's token before it is needed for long: a dictation or a reading shouldn't lose it half-way. Failures
 * never reach the caller, who goes on with the token that there is.
 */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { describeError } from '@/foundation/failures/technical-text';
import { isLocalOnlyApi } from './api-routing';
import { apiSessionToken, sessionTokenRemainingMs } from './session-token';

type SessionRefresh = () => Promise<string | null | undefined>;

/** Without an operation of the sign-in, the token of now is all that there is. */
let refreshSession: SessionRefresh = async () => apiSessionToken();
let refresh: ReturnType<SessionRefresh> | undefined;
let renewal: Promise<void> | undefined;

/** For the sign-in: how to get a new token at once. Null when none can be had yet, undefined when nobody is signed in. */
export function setSessionRefresh(operation: SessionRefresh): void {
  refreshSession = operation;
}

/** All who ask at once share one run. */
export function forceSessionRefresh(): ReturnType<SessionRefresh> {
  refresh ??= refreshSession().finally(() => {
    refresh = undefined;
  });
  return refresh;
}

export async function renewSessionBeforeCapture(
  minimumMs = 300_000,
  now = Date.now(),
  kind: 'dictation' | 'tts' = 'dictation',
): Promise<void> {
  if (isLocalOnlyApi || (sessionTokenRemainingMs(now) ?? Infinity) >= minimumMs) return;
  renewal ??= forceSessionRefresh()
    .then(
      () => undefined,
      (failure: unknown) => {
        const message = `Session renewal before ${kind === 'tts' ? 'read aloud' : 'dictation'} failed`;
        logRenewalFailure(message, failure, `api.${kind}`);
      },
    )
    .finally(() => {
      renewal = undefined;
    });
  await renewal;
}

export function logRenewalFailure(message: string, failure: unknown, context: string): void {
  const entry = { message, detail: describeError(failure), context, source: 'network' };
  useNotificationsStore.getState().pushLog(entry, 'warning');
}

export const SESSION_RENEWAL_WAIT_MS = 1_500;

/** Waits for a renewal only where the token is about to end, and then not for long. */
export async function waitForSessionRenewal(
  running: Promise<unknown>,
  now = Date.now(),
): Promise<'skipped' | 'renewed' | 'timeout'> {
  if ((sessionTokenRemainingMs(now) ?? Infinity) >= 60_000) return 'skipped';
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<'timeout'>((resolve) => {
    timer = setTimeout(() => resolve('timeout'), SESSION_RENEWAL_WAIT_MS);
  });
  const renewed = running.then(
    () => 'renewed' as const,
    () => 'renewed' as const,
  );
  return Promise.race([renewed, timeout]).finally(() => clearTimeout(timer));
}
