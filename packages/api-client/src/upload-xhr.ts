/**
 * Uploads a form for as long as something moves: only a pause without progress ends it. `fetch` tells no upload progress,
 * so this is an `XMLHttpRequest`, whose answer comes back as a `Response`.
 */
import { abortError, ApiNetworkError } from './errors';

export interface UploadOptions {
  readonly signal?: AbortSignal | undefined;
  /** The pause also runs while the server works on what it received. */
  readonly idleTimeoutMs: number;
  readonly onActivity?: (() => void) | undefined;
}

export function xhrOrThrow(url: string, headers: Headers, form: FormData, options: UploadOptions): Promise<Response> {
  const { signal, idleTimeoutMs, onActivity } = options;
  if (signal?.aborted) return Promise.reject(abortError());

  const request = new XMLHttpRequest();
  let idleTimer: ReturnType<typeof setTimeout>;
  let cancel: () => void;
  const answer = new Promise<Response>((resolve, reject) => {
    const fail = (reason: string) => reject(new ApiNetworkError('POST', url, new Error(reason)));
    const waitForProgress = () => {
      clearTimeout(idleTimer);
      idleTimer = setTimeout(() => {
        fail(`No upload progress for ${idleTimeoutMs} ms`);
        request.abort();
      }, idleTimeoutMs);
    };
    const progress = () => {
      waitForProgress();
      onActivity?.();
    };
    cancel = () => {
      reject(abortError());
      request.abort();
    };
    signal?.addEventListener('abort', cancel);
    request.upload.addEventListener('progress', progress);
    request.addEventListener('progress', progress);
    request.addEventListener('error', () => fail('The upload request failed'));
    request.addEventListener('load', () => resolve(responseOf(request)));

    request.open('POST', url);
    headers.forEach((value, name) => request.setRequestHeader(name, value));
    waitForProgress();
    request.send(form);
  });
  return answer.finally(() => {
    clearTimeout(idleTimer);
    signal?.removeEventListener('abort', cancel);
  });
}

/** Statuses whose responses may have no body. */
const WITHOUT_BODY = new Set([204, 205, 304]);

function responseOf(request: XMLHttpRequest): Response {
  const headers = new Headers();
  for (const line of request.getAllResponseHeaders().split(/\r?\n/)) {
    const colon = line.indexOf(':');
    if (colon > 0) headers.append(line.slice(0, colon).trim(), line.slice(colon + 1).trim());
  }
  const { status } = request;
  return new Response(WITHOUT_BODY.has(status) ? null : request.responseText, { status, headers });
}
