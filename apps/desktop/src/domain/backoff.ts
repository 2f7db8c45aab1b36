/** How long to wait before the next try. Attempts are counted from 1. */
export function backoffDelay(attempt: number, base = 1500, cap = 30_000): number {
  return Math.min(base * 2 ** (attempt - 1), cap);
}

const BASE_BACKOFF_MS = 1000;
const MAX_BACKOFF_MS = 30_000;

/** For asking a server again and again how far it is: 1, 2, 4, 8, 16, then 30 seconds. */
export function pollBackoffDelay(attempt: number): number {
  return backoffDelay(Math.max(1, attempt), BASE_BACKOFF_MS, MAX_BACKOFF_MS);
}

const MAX_INPUT_BACKOFF_MS = 10_000;

/** For a recording whose microphone or sound is gone: 1, 2, 4, 8, then 10 seconds. */
export function inputBackoffDelay(attempt: number): number {
  return backoffDelay(attempt, BASE_BACKOFF_MS, MAX_INPUT_BACKOFF_MS);
}
