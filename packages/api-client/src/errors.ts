/**
 * How a request to the cloud fails: the server refused it (`ApiError`), no answer came (`ApiNetworkError`), or the
 * caller cancelled it (`abortError`). Callers sort failures by these types, never by the wording of a message.
 */
import type { CaptureRefusal } from './capture-refusal';

export class ApiError extends Error {
  override readonly name: string = 'ApiError';

  constructor(
    readonly status: number,
    detail: string,
    /** The server's own word for what went wrong, or the empty text. */
    readonly code = '',
    /** The step at which the server failed, where it says so. */
    readonly stage?: string,
    /** The parsed body of the answer, unless it was no JSON. */
    readonly body?: unknown,
    /** Why a running capture was refused. */
    readonly capture?: CaptureRefusal,
  ) {
    super(`API error ${status}: ${detail}`);
  }
}

export class ApiNetworkError extends Error {
  override readonly name = 'ApiNetworkError';

  constructor(
    readonly method: string,
    readonly url: string,
    cause: unknown,
  ) {
    const reason = cause instanceof Error ? cause.message : String(cause);
    super(`Network request failed (${method} ${url}): ${reason}`, { cause });
  }
}

/** The one error for work that somebody cancelled. Callers know it by its name, "AbortError". */
export function abortError(message = 'Aborted'): DOMException {
  return new DOMException(message, 'AbortError');
}
