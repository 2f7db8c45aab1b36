/**
 * Repeats a call that the backend refused for a reason that passes. After a lost connection only a query goes out again:
 * nobody knows whether a mutation was carried out.
 */
import { ConvexError } from 'convex/values';
import { forceSessionRefresh } from '@/foundation/cloud/api/session-renewal';
import { plainText } from '@/foundation/failures/technical-text';
import { BackendUnavailableError } from './inactivity-fetch';

const WAITS_MS = [800, 2_000];
const REFUSED_FOR_NOW = /InternalServerError|Try again later|not authenticated/i;
/** The token has run out, as it does while the computer sleeps. No function has seen the call. */
const SIGN_IN_RAN_OUT = /"code":"Unauthenticated"/;
// Chrome says "network error" when the line is cut in the middle of an answer.
const CONNECTION_LOST = /Failed to fetch|NetworkError|fetch failed|^network error$/i;

export function isConnectionLost(message: string): boolean {
  return CONNECTION_LOST.test(message);
}

/** True when no function has looked at the call, as far as anybody knows. A little later one may. */
export function isUnansweredCall(failure: unknown): boolean {
  return failure instanceof BackendUnavailableError || isConnectionLost(plainText(failure));
}

/** True when a function has looked at the call and said no. Sent again as it is, it would get the same answer. */
export function isRefusedCall(failure: unknown): boolean {
  const text = plainText(failure);
  if (REFUSED_FOR_NOW.test(text) || SIGN_IN_RAN_OUT.test(text)) return false;
  // The client throws no other error of this plain kind.
  return failure instanceof ConvexError || (failure instanceof Error && failure.constructor === Error);
}

export function retryBackendCall<Result>(kind: 'query' | 'mutation', call: () => Promise<Result>): Promise<Result> {
  return repeat(call, (text) => REFUSED_FOR_NOW.test(text) || (kind === 'query' && isConnectionLost(text)));
}

/** For a mutation that the backend carries out once, however often it comes: it goes out again after a lost connection, too. */
export function repeatLostCall<Result>(call: () => Promise<Result>): Promise<Result> {
  return repeat(call, isConnectionLost);
}

async function repeat<Result>(call: () => Promise<Result>, isPassing: (text: string) => boolean): Promise<Result> {
  const waits = [...WAITS_MS];
  let isRenewed = false;
  for (;;) {
    try {
      return await call();
    } catch (failure) {
      const text = plainText(failure);
      const hasRunOut = SIGN_IN_RAN_OUT.test(text);
      // The first renewal costs no try: the others may have gone while the network came back.
      const wait = hasRunOut && !isRenewed ? WAITS_MS[0] : waits.shift();
      if (wait === undefined || !(hasRunOut || isPassing(text))) throw failure;
      if (hasRunOut) await forceSessionRefresh().catch(() => undefined);
      isRenewed ||= hasRunOut;
      await new Promise((resolve) => setTimeout(resolve, wait));
    }
  }
}
