/**
 * Gives a call that was refused for its token one more attempt, once the sign-in has a new one. A token that keeps being
 * refused is remembered for five minutes, in which further calls with it fail at once.
 */
import { ApiError } from '@quenvarlis/api-client';

type Token = string | undefined;

interface AuthRetryOptions {
  /** For each wait. */
  readonly timeoutMs?: number;
  /** A backend on this machine has its own token, which nobody renews. */
  readonly isLocalApi: boolean;
  readonly getToken: () => Token;
  readonly subscribeTokenChange: (listener: (token: Token) => void) => () => void;
  /** Asks the sign-in for a new token. It has none to offer yet with null, and no session at all with undefined. */
  readonly forceRefresh?: () => Promise<string | null | undefined>;
  readonly rejectionGate?: RejectionGate;
  readonly onRefreshError?: (failure: unknown) => void;
}

export function createAuthRetryHook(options: AuthRetryOptions) {
  const { isLocalApi, getToken, rejectionGate } = options;

  /** `run` is one attempt, which reads the token by itself. */
  return async <Result>(run: () => Promise<Result>): Promise<Result> => {
    if (isLocalApi) return run();
    const used = getToken();
    const blocked = rejectionGate?.blockedError(used);
    if (blocked) throw blocked;

    let refusal: ApiError;
    try {
      return await run();
    } catch (failure) {
      if (!(failure instanceof ApiError) || failure.status !== 401) throw failure;
      refusal = failure;
    }

    const token = await nextToken(used, options);
    if (token === null) throw refusal;
    try {
      if (token === undefined) throw refusal;
      return await run();
    } catch (failure) {
      if (isUnauthorizedApiError(failure)) {
        if (token === undefined) sessionGone.add(failure);
        rejectionGate?.reject(getToken() ?? used, failure);
      }
      throw failure;
    }
  };
}

/** A token other than the one used; null when none came in time, undefined when there is no session any more. */
async function nextToken(used: Token, options: AuthRetryOptions): Promise<string | null | undefined> {
  const { getToken, forceRefresh, onRefreshError, timeoutMs = 8_000 } = options;
  const current = getToken();
  if (current && current !== used) return current;

  if (forceRefresh) {
    const refresh = forceRefresh().catch((failure: unknown) => {
      onRefreshError?.(failure);
      return null;
    });
    const offered = await within<string | undefined>(timeoutMs, (settle) => void refresh.then(settle));
    if (offered === undefined || (offered !== null && offered !== used)) return offered;
  }

  let unsubscribe = () => {};
  const token = await within<string>(timeoutMs, (settle) => {
    unsubscribe = options.subscribeTokenChange((next) => next && next !== used && settle(next));
  });
  unsubscribe();
  return token;
}

/** Waits for what `begin` settles with, or gives null once the time is over. */
function within<Value>(ms: number, begin: (settle: (value: Value | null) => void) => void): Promise<Value | null> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(null), ms);
    begin((value) => {
      clearTimeout(timer);
      resolve(value);
    });
  });
}

/** The server's plain "sign in first", not a refusal that it gives a reason of its own. */
export function isUnauthorizedApiError(failure: unknown): failure is ApiError {
  return failure instanceof ApiError && failure.status === 401 && /^(unauthorized)?$/i.test(failure.code);
}

const sessionGone = new WeakSet<object>();

/** Whether the call was refused because nobody is signed in any more. */
export function isSessionGoneError(failure: unknown): boolean {
  return failure instanceof Error && sessionGone.has(failure);
}

export interface RejectionGate {
  /** The failure that any call with this token would meet again. */
  blockedError(token: Token): ApiError | null;
  reject(token: Token, failure: ApiError): void;
}

const REMEMBERED_MS = 300_000;

/** All clients share one. `report` hears of each refused token once. */
export function createRejectionGate(report: (failure: ApiError, token: Token) => void): RejectionGate {
  let last: { readonly token: Token; readonly failure: ApiError; readonly at: number } | undefined;
  return {
    blockedError: (token) =>
      last && last.token === token && Date.now() - last.at < REMEMBERED_MS ? last.failure : null,
    reject(token, failure) {
      const isNew = !last || last.token !== token;
      last = { token, failure, at: Date.now() };
      if (isNew) report(failure, token);
    },
  };
}
