/**
 * Repeats a request for as long as the server has it wait for another step of the same assistant task: after 1, 2, 4 and
 * then every 5 seconds, two minutes at most.
 */
import type { RequestOptions } from '../client';
import { abortError, ApiError } from '../errors';
import { pause } from '../pause';

const LONGEST_WAIT_MS = 120_000;

export async function withTaskWaitRetry<Result>(
  call: () => Promise<Result>,
  { signal }: RequestOptions = {},
): Promise<Result> {
  const start = Date.now();
  for (let delay = 1_000; ; delay = Math.min(2 * delay, 5_000)) {
    if (signal?.aborted) throw abortError();
    try {
      return await call();
    } catch (failure) {
      if (!(failure instanceof ApiError) || failure.code !== 'ASSISTANT_TASK_WAIT') throw failure;
    }
    if (Date.now() - start + delay > LONGEST_WAIT_MS) {
      const detail = 'Another step of this task is still running. Try again in a moment.';
      throw new ApiError(409, detail, 'ASSISTANT_TASK_WAIT_TIMEOUT');
    }
    await pause(delay, signal);
  }
}
