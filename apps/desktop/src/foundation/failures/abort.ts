/**
 * Cancelled work. Platform and libraries raise it in many forms, so ask `isAbortError` before treating a failure as
 * one; what this module raises itself is always the one abort error of the API client.
 */
import { abortError } from '@quenvarlis/api-client';
import { fieldsOf } from '@/domain/unknown-value';

export function isAbortError(failure: unknown): boolean {
  return isCancellation(failure) || /\bAbortError\b|the operation was aborted/i.test(messageOf(failure));
}

/** The stricter test, for deciding what people read: only a plain cancellation, by its name or as the whole message. */
export function isCancellation(failure: unknown): boolean {
  return hasAbortName(failure) || isCancellationText(messageOf(failure));
}

export function isCancellationText(text: string): boolean {
  return /^(?:cancell?ed|aborted)(?:\s+by\s+user)?\.?$/i.test(text.trim());
}

export function throwIfAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw abortError();
}

/** Stops waiting when the signal aborts; the work behind the promise goes on. */
export function raceAbort<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(abortError());
    signal.addEventListener('abort', abort, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
    if (signal.aborted) abort();
  });
}

/** Waits, unless the signal aborts first. */
export function abortableDelay(signal?: AbortSignal, ms = 2000): Promise<void> {
  let timer: ReturnType<typeof setTimeout>;
  const delay = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, ms);
  });
  return raceAbort(delay, signal).finally(() => clearTimeout(timer));
}

/** Looks again and again until something is no longer so, or the time is over. */
export async function waitWhile(isSo: () => boolean, mostMs: number): Promise<void> {
  const end = Date.now() + mostMs;
  while (isSo() && Date.now() < end) await new Promise((waited) => setTimeout(waited, 50));
}

/** Waits that long, then fails with the code. The work behind the promise goes on. */
export async function within<Result>(work: Promise<Result>, ms: number, code: string): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(code)), ms);
  });
  return Promise.race([work, isLate]).finally(() => clearTimeout(timer));
}

/**
 * The same for work that can be told to stop: it gets a signal, which aborts when its time is over, and when the given one does. Then
 * nobody waits for it any more.
 */
export async function withTimeLimit<Result>(
  ms: number,
  code: string,
  signal: AbortSignal | undefined,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const limit = new AbortController();
  const either = signal ? AbortSignal.any([signal, limit.signal]) : limit.signal;
  const timer = setTimeout(() => limit.abort(), ms);
  try {
    return await raceAbort(work(either), either);
  } catch (failure) {
    throw limit.signal.aborted && !signal?.aborted ? new Error(code, { cause: failure }) : failure;
  } finally {
    clearTimeout(timer);
  }
}

function hasAbortName(failure: unknown): boolean {
  const { name } = fieldsOf(failure);
  return name === 'AbortError' || name === 'CanceledError' || name === 'CancelledError';
}

function messageOf(failure: unknown): string {
  if (failure instanceof Error) return failure.message;
  return typeof failure === 'string' ? failure : '';
}
