/**
 * The one way to the cloud's REST API. It writes the headers, sends, and turns whatever goes wrong into an `ApiError` or an
 * `ApiNetworkError`; it repeats nothing by itself. What the server answers is of unknown shape: callers check it.
 */
import {
  AGENT_TURN_PATH,
  type AgentTurnOptions,
  readAgentStream,
  readTracedTurn,
  type ResponseTiming,
} from './agent-turn';
import { throwWithBody } from './error-response';
import { ApiNetworkError } from './errors';
import { fieldsOf, parseJson } from './json';
import { randomId } from './random-id';
import { xhrOrThrow } from './upload-xhr';

type Token = string | null | undefined;

export interface ApiClientOptions {
  readonly baseUrl: string;
  readonly token?: Token;
  /** Asked before every attempt, so that a repeated one carries the token of that moment. */
  readonly tokenProvider?: () => Token | Promise<Token>;
  readonly requestHook?: RequestHook;
  /** Asked for paths of the admin console only. */
  readonly adminTokenProvider?: (path: string) => Token;
  readonly localeProvider?: () => string | undefined;
  readonly clientProvider?: () => string | undefined;
  readonly idempotencyKeyProvider?: () => string | undefined;
}

/** Stands around every request. Each `run` is one whole attempt; the server sees by its key that a second one repeats it. */
export type RequestHook = <Result>(request: HookedRequest<Result>) => Promise<Result>;

export interface HookedRequest<Result> {
  readonly method: string;
  readonly path: string;
  /** The value that goes as JSON, or the form. */
  readonly body: unknown;
  readonly run: () => Promise<Result>;
}

export interface RequestOptions {
  readonly signal?: AbortSignal | undefined;
  /** For the whole request. There is no limit without it. */
  readonly timeoutMs?: number | undefined;
}

export interface JsonOptions extends RequestOptions {
  readonly idempotencyKey?: string | undefined;
  /** The last step before the request leaves. */
  readonly beforeSend?: (() => Promise<void>) | undefined;
}

export interface FormOptions extends RequestOptions {
  readonly beforeSend?: (() => Promise<void>) | undefined;
  /** Ends an upload that doesn't move for so long. In pages it replaces `timeoutMs`. */
  readonly idleTimeoutMs?: number | undefined;
  readonly onActivity?: (() => void) | undefined;
  readonly onResponseHeaders?: ((headers: Headers) => void) | undefined;
}

export interface ByteRange {
  readonly start: number;
  /** The last byte, included. */
  readonly end?: number | undefined;
}

export interface ApiClient {
  setToken(token: Token): void;
  postJson(path: string, body: unknown, options?: JsonOptions): Promise<unknown>;
  putJson(path: string, body: unknown): Promise<unknown>;
  patchJson(path: string, body: unknown): Promise<unknown>;
  sendJson(method: string, path: string, body: unknown, options?: JsonOptions): Promise<unknown>;
  /** The form's field "request_id" serves as the key under which the server knows a repeated request. */
  postFormData(path: string, form: FormData, options?: FormOptions): Promise<unknown>;
  /** One round of the assistant, told event by event; the final response is the result. */
  postAgentTurnSse(path: string, body: unknown, options?: AgentTurnOptions): Promise<unknown>;
  get(path: string, options?: RequestOptions): Promise<unknown>;
  getBlob(path: string, options?: RequestOptions): Promise<Blob>;
  getBlobRange(path: string, range: ByteRange, options?: RequestOptions): Promise<Blob>;
  getAs<Result>(
    path: string,
    options: RequestOptions,
    reader: (response: Response) => Promise<Result>,
    headers?: Readonly<Record<string, string>>,
  ): Promise<Result>;
  putBlob(path: string, body: Blob | BufferSource, options?: RequestOptions): Promise<unknown>;
  /** Undefined where the server answers with anything but JSON. */
  delete(path: string, options?: RequestOptions): Promise<unknown>;
}

interface Attempt {
  readonly method: string;
  readonly path: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: BodyInit;
  readonly options?: JsonOptions & FormOptions;
}

export function createApiClient(given: ApiClientOptions): ApiClient {
  const baseUrl = given.baseUrl.replace(/\/$/, '');
  const responseTimings = new WeakMap<Response, ResponseTiming>();
  let { token } = given;

  const operationId = () => given.idempotencyKeyProvider?.() || randomId();
  const runWithHook: RequestHook = (request) => (given.requestHook ? given.requestHook(request) : request.run());

  async function authHeaders(own: Attempt['headers'], path: string): Promise<Headers> {
    if (given.tokenProvider) token = await given.tokenProvider();
    const headers = new Headers(own);
    const set = (name: string, value: Token) => value && headers.set(name, value);
    set('Authorization', token && `Bearer ${token}`);
    if (!headers.has('X-Quenvarlis-Locale')) set('X-Quenvarlis-Locale', given.localeProvider?.());
    set('X-Quenvarlis-Client', given.clientProvider?.());
    if (path.startsWith('/v1/admin/')) set('X-Quenvarlis-Admin-Token', given.adminTokenProvider?.(path));
    return headers;
  }

  async function fetchOrThrow(url: string, init: RequestInit): Promise<Response> {
    const requestBeforeMs = Date.now();
    const response = await fetch(url, init).catch((failure: unknown) => {
      throw fieldsOf(failure)['name'] === 'AbortError'
        ? failure
        : new ApiNetworkError(init.method ?? 'GET', url, failure);
    });
    responseTimings.set(response, { requestBeforeMs, responseHeadersMs: Date.now() });
    return response;
  }

  /** One attempt, up to the headers of an answer that is no refusal. */
  async function send({ method, path, headers: own, body, options = {} }: Attempt): Promise<Response> {
    refuseDotSegments(path);
    const url = baseUrl + path;
    const headers = await authHeaders(own, path);
    await options.beforeSend?.();
    const { signal, idleTimeoutMs, onActivity, onResponseHeaders } = options;
    const response =
      idleTimeoutMs && body instanceof FormData && 'XMLHttpRequest' in globalThis
        ? await xhrOrThrow(url, headers, body, { signal, idleTimeoutMs, onActivity })
        : await fetchOrThrow(url, { method, headers, body, signal: requestTimeoutSignal(options) });
    if (onResponseHeaders) callListener(onResponseHeaders, response.headers);
    return response.ok ? response : throwWithBody(response);
  }

  /** `content` is the body as the hook sees it. */
  const request = <Result>(attempt: Attempt, read: (response: Response) => Promise<Result>, content?: unknown) => {
    const { method, path } = attempt;
    const run = async () => {
      const response = await send(attempt);
      return readOrThrow(method, baseUrl + path, () => read(response));
    };
    return runWithHook({ method, path, body: content, run });
  };

  const sendJson: ApiClient['sendJson'] = (method, path, content, options = {}) => {
    const headers = { ...JSON_TYPE, 'Idempotency-Key': options.idempotencyKey || operationId() };
    const read = (response: Response) =>
      path === AGENT_TURN_PATH ? readTracedTurn(response, responseTimings.get(response)) : readJson(response);
    return request({ method, path, headers, body: JSON.stringify(content), options }, read, content);
  };

  const getAs: ApiClient['getAs'] = (path, options, reader, headers) =>
    request({ method: 'GET', path, headers, options }, reader);

  return {
    setToken: (next) => {
      token = next;
    },
    sendJson,
    postJson: (path, content, options) => sendJson('POST', path, content, options),
    putJson: (path, content) => sendJson('PUT', path, content),
    patchJson: (path, content) => sendJson('PATCH', path, content),
    postFormData: (path, form, options) => {
      const requestId = form.get('request_id');
      const key = (typeof requestId === 'string' && requestId) || operationId();
      return request(
        { method: 'POST', path, headers: { 'Idempotency-Key': key }, body: form, options },
        readJson,
        form,
      );
    },
    postAgentTurnSse: (path, content, options = {}) => {
      const headers = { ...JSON_TYPE, Accept: EVENT_STREAM, 'Idempotency-Key': operationId() };
      const { signal } = options;
      const attempt = { method: 'POST', path, headers, body: JSON.stringify(content), options: { signal } };
      const run = async () => {
        const response = await send(attempt);
        const isStream = response.headers.get('Content-Type')?.includes(EVENT_STREAM);
        return isStream
          ? readAgentStream(response, options)
          : readOrThrow('POST', baseUrl + path, () => readJson(response));
      };
      return runWithHook({ method: 'POST', path, body: content, run });
    },
    getAs,
    get: (path, options = {}) => getAs(path, options, readJson),
    getBlob: (path, options = {}) => getAs(path, options, readBlob),
    getBlobRange: (path, { start, end }, options = {}) =>
      getAs(path, options, readBlob, { Range: `bytes=${start}-${end ?? ''}` }),
    putBlob: (path, body, options) =>
      request(
        { method: 'PUT', path, headers: { 'Content-Type': 'application/octet-stream' }, body, options },
        readJson,
      ),
    delete: (path, options) =>
      request({ method: 'DELETE', path, options }, async (response) => parseJson(await response.text())),
  };
}

const JSON_TYPE = { 'Content-Type': 'application/json' };
const EVENT_STREAM = 'text/event-stream';

const readJson = (response: Response): Promise<unknown> => response.json();
const readBlob = (response: Response): Promise<Blob> => response.blob();

/** URLs climb at such a segment, so an id of "." or ".." would reach another endpoint with the person's token. */
function refuseDotSegments(path: string): void {
  if (/^[^?]*\/(\.|%2e){1,2}([/?#]|$)/i.test(path)) throw new URIError(`Not a path of the API: ${path}`);
}

/** Aborts when the caller does, or when the time is up. */
function requestTimeoutSignal({ signal, timeoutMs }: RequestOptions): AbortSignal | undefined {
  if (!timeoutMs) return signal;
  const limit = AbortSignal.timeout(timeoutMs);
  return signal ? AbortSignal.any([signal, limit]) : limit;
}

/** A line that is lost while the body comes is a network failure, too. */
async function readOrThrow<Result>(method: string, url: string, read: () => Promise<Result>): Promise<Result> {
  try {
    return await read();
  } catch (failure) {
    const { name } = fieldsOf(failure);
    throw name === 'TimeoutError' || name === 'TypeError' ? new ApiNetworkError(method, url, failure) : failure;
  }
}

/** Calls a listener. If it throws, the request that the server has answered must not fail. */
function callListener<Value>(listener: (value: Value) => void, value: Value): void {
  try {
    listener(value);
  } catch (error) {
    console.error(error);
  }
}
