/**
 * Tries again what failed for a reason that passes: a lost network, a busy server. Waits grow from one second to
 * thirty; any other failure is thrown at once, as it came.
 */
import { pollBackoffDelay } from '@/domain/backoff';
import { abortableDelay } from './abort';
import { isTransientFailure } from './person-facing';
import { retryAfterFromServer } from './retry-after';

interface RetryReport {
  /** The try that just failed, from 1. */
  readonly retry: number;
  /** How many waits there can be at most. */
  readonly retries: number;
  readonly delayMs: number;
  readonly error: unknown;
}

export interface RetryOptions {
  /** Hears of each wait before it starts, and `null` once a later try succeeded. */
  readonly onRetry?: (report: RetryReport | null) => void;
  /** Runs after the wait, before the next try. */
  readonly beforeRetry?: () => void | Promise<void>;
  /** Failures that are worth another try besides the transient ones. */
  readonly alsoRepeat?: (failure: unknown) => boolean;
  /** Ends a wait at once; a running step has to watch it itself. */
  readonly signal?: AbortSignal;
}

export async function transientRetry<Result>(step: () => Promise<Result>, options: RetryOptions = {}): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    let result: Result;
    try {
      result = await step();
    } catch (failure) {
      await waitForNextTry(failure, attempt, options);
      continue;
    }
    if (attempt > 1) options.onRetry?.(null);
    return result;
  }
}

const MAX_TRIES = 10;
const MAX_TRIES_WITH_NAMED_WAIT = 3;

/** Throws the failure where no further try is due. */
async function waitForNextTry(error: unknown, attempt: number, options: RetryOptions): Promise<void> {
  const { onRetry, beforeRetry, alsoRepeat, signal } = options;
  const named = retryAfterFromServer(error);
  const tries = named === undefined ? MAX_TRIES : MAX_TRIES_WITH_NAMED_WAIT;
  const repeatable = named !== undefined || isTransientFailure(error) || alsoRepeat?.(error) === true;
  if (attempt >= tries || signal?.aborted || !repeatable) throw error;

  // Many clients lose the same server at once; they shouldn't all come back at once.
  const spread = Math.random() * 0.2;
  const delayMs = Math.round(
    named === undefined ? pollBackoffDelay(attempt) * (0.8 + 2 * spread) : named * (1 + spread),
  );
  onRetry?.({ retry: attempt, retries: tries - 1, delayMs, error });
  await abortableDelay(signal, delayMs);
  await beforeRetry?.();
}
