/**
 * A `fetch` that gives up when nothing comes for a while, however long the whole answer takes. Actions may work in silence
 * and are never given up.
 */
import { parseRecord } from '@/domain/unknown-value';

export const BACKEND_REQUEST_TIMEOUT_MS = 30_000;

/** By this status the backend tells a function that failed from a server that did. */
const FUNCTION_FAILED = 560;

/** The server failed, or what stands before it, so nobody knows what the function would have said. */
export class BackendUnavailableError extends Error {
  override readonly name = 'BackendUnavailableError';
}

export async function inactivityFetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const url = input instanceof Request ? input.url : String(input);
  if (url.endsWith('/api/action')) return fetch(input, init);

  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listen = () => {
    clearTimeout(timer);
    timer = setTimeout(() => silence.abort(), BACKEND_REQUEST_TIMEOUT_MS);
  };
  try {
    listen();
    const response = await fetch(input, { ...init, signal: silence.signal });
    const body = response.body && (await readAll(response.body, listen));
    const { status, statusText, headers, ok } = response;
    if (!ok && status !== FUNCTION_FAILED) throw new BackendUnavailableError((await body?.text()) ?? '');
    return new Response(body, { status, statusText, headers });
  } catch (failure) {
    if (!silence.signal.aborted) throw failure;
    const seconds = BACKEND_REQUEST_TIMEOUT_MS / 1_000;
    throw new BackendUnavailableError(`Backend ${labelOf(url, init?.body)} timed out after ${seconds} s`);
  } finally {
    clearTimeout(timer);
  }
}

async function readAll(body: ReadableStream<Uint8Array<ArrayBuffer>>, beforeEach: () => void): Promise<Blob> {
  const reader = body.getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  for (;;) {
    beforeEach();
    const { done, value } = await reader.read();
    if (done) return new Blob(pieces);
    pieces.push(value);
  }
}

/** The name of a call for messages: "query documents:list". */
function labelOf(url: string, body: unknown): string {
  const { path = '' } = parseRecord(typeof body === 'string' ? body : '') ?? {};
  return `${url.slice(url.lastIndexOf('/api/') + '/api/'.length)} ${String(path)}`.trim();
}
