/**
 * Runs code beside the page, so that nobody notices while they type:
 *
 *   loading ──started──▶ running ──▶ done: a result, or a refusal
 *      └──15 s──▶ refused   └──its time and 2 s──▶ refused
 *
 * The worker ends in any case. Its own limits aren't enough: some calls of the interpreter can't be interrupted.
 */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import type { CodeRun, CodeRunRequest, CodeRunResult } from './run-request';
import { validateCodeRun } from './run-request';

const LOAD_MS = 15_000;
const GRACE_MS = 2_000;

interface CodeRunWorker {
  postMessage(message: { readonly type: 'run' } & CodeRun): void;
  onMessage(listener: (message: unknown) => void): void;
  onError(listener: (message: string) => void): void;
  terminate(): void;
}

function spawnCodeRunWorker(): CodeRunWorker {
  if (typeof Worker === 'undefined') {
    throw new Error('code.run needs a Web Worker host to evaluate off the caller thread.');
  }
  const worker = new Worker(new URL('./code-run.worker.ts', import.meta.url), { type: 'module' });
  return {
    postMessage: (message) => worker.postMessage(message),
    onMessage: (listener) => worker.addEventListener('message', ({ data }) => listener(data)),
    onError: (listener) => worker.addEventListener('error', ({ message }) => listener(message)),
    terminate: () => worker.terminate(),
  };
}

export function cancelledRun(message = 'code.run was cancelled.'): DOMException {
  return new DOMException(message, 'AbortError');
}

/** Rejects when it is cancelled, or when the worker fails. */
export async function runCodeInWorker(request: CodeRunRequest, spawn = spawnCodeRunWorker): Promise<CodeRunResult> {
  const from = performance.now();
  const { signal } = request;
  const valid = validateCodeRun(request);
  const refusal = (cause: 'input_limit' | 'timeout', message: string): CodeRunResult => {
    return { ok: false, cause, message, stdout: '', durationMs: Math.round(performance.now() - from) };
  };
  if (!valid.ok) return refusal(valid.cause, valid.message);
  if (signal?.aborted) throw cancelledRun();
  const { code, files, limits } = valid;
  const worker = spawn();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let abort = () => {};
  try {
    return await new Promise<CodeRunResult>((resolve, reject) => {
      const refuseAfter = (ms: number, message: string) => {
        clearTimeout(timer);
        timer = setTimeout(() => resolve(refusal('timeout', message)), ms);
      };
      abort = () => reject(cancelledRun());
      signal?.addEventListener('abort', abort, { once: true });
      refuseAfter(
        LOAD_MS,
        `code.run interpreter load exceeded ${LOAD_MS} ms before execution started (execution budget untouched).`,
      );
      worker.onError((message) => reject(new Error(message || 'code.run worker failed to load.')));
      worker.onMessage((told) => {
        const { type, result, message } = fieldsOf(told);
        if (type === 'started') {
          const late = `code.run execution exceeded its ${limits.timeoutMs} ms budget (caller backstop).`;
          refuseAfter(limits.timeoutMs + GRACE_MS, late);
        } else if (type === 'failed') {
          reject(new Error(textOrNull(message) || 'code.run worker failed before producing a result.'));
        } else if (type === 'done') {
          if (typeof fieldsOf(result)['ok'] === 'boolean') resolve(result as CodeRunResult);
          else reject(new Error('code.run worker returned a malformed result.'));
        }
      });
      worker.postMessage({ type: 'run', code, files, limits });
    });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
    worker.terminate();
  }
}
