/**
 * Long conversions and imports of documents. The server works on them as jobs, which are started, asked about until they
 * are done, and cancelled when the caller gives up. A server that knows no jobs does the same work while the caller waits.
 */
import type { ApiClient } from '../client';
import { abortError, ApiError, ApiNetworkError } from '../errors';
import { fieldsOf } from '../json';
import { pause } from '../pause';
import { randomId } from '../random-id';
import { convertForm, type ConvertRequest, createDocumentsApi } from './documents';
import { path } from './path';
import { createReaderApi, importForm, type ImportRequest } from './reader';

export interface DocumentJob {
  readonly id: string;
  /** "queued", "running", "done" or "canceled"; any other is a failure. */
  readonly status: string;
  readonly error?: unknown;
  readonly retryable?: unknown;
}

export class DocumentJobError extends ApiError {
  override readonly name = 'DocumentJobError';
  readonly jobId: string;
  /** Whether `continueFailed` is worth offering. */
  readonly retryable: boolean;

  constructor({ id, error, retryable }: DocumentJob) {
    const { status, detail, code } = fieldsOf(error);
    super(
      typeof status === 'number' ? status : 500,
      typeof detail === 'string' ? detail : '',
      typeof code === 'string' ? code : 'DOCUMENT_JOB_FAILED',
    );
    this.jobId = id;
    this.retryable = retryable === true;
  }
}

export interface FollowOptions {
  /** Cancels the job, too, until it has ended. */
  readonly signal?: AbortSignal | undefined;
  readonly firstPollMs?: number | undefined;
  readonly onStatus?: ((job: DocumentJob) => void) | undefined;
}

export interface JobOptions extends FollowOptions {
  /** Hears the id with which the job can be resumed later. */
  readonly onJob?: ((id: string) => void) | undefined;
  /** Names the start, so that it can be cancelled even when its answer is lost. */
  readonly requestId?: string | undefined;
}

const FIRST_POLL_MS = 500;
const LONGEST_RETRY_MS = 10_000;
const GROWTH = 1.5;

export function createDocumentJobsApi(client: ApiClient) {
  const documents = createDocumentsApi(client);
  const reader = createReaderApi(client);

  const startConvert = async (request: ConvertRequest, signal?: AbortSignal) =>
    readJob(await client.postFormData('/v1/documents/jobs', convertForm(request), { signal }));
  const startImport = async (request: ImportRequest & { readonly requestId?: string }, signal?: AbortSignal) =>
    readJob(await client.postFormData('/v1/reader/import-jobs', importForm(request, request.requestId), { signal }));
  const status = async (id: string, signal?: AbortSignal) =>
    readJob(await client.get(path`/v1/documents/jobs/${id}`, { signal }));
  const result = (id: string, signal?: AbortSignal) => client.get(path`/v1/documents/jobs/${id}/result`, { signal });
  const cancel = (id: string) => client.postJson(path`/v1/documents/jobs/${id}/cancel`, {});
  const cancelRequest = (requestId: string) =>
    client.postJson('/v1/documents/jobs/cancel-request', { request_id: requestId });
  const retry = async (id: string) => readJob(await client.postJson(path`/v1/documents/jobs/${id}/retry`, {}));

  /** The result of a job that was started. */
  async function follow(job: DocumentJob, options: FollowOptions = {}): Promise<unknown> {
    const { signal, firstPollMs = FIRST_POLL_MS, onStatus } = options;
    let current = job;
    const stopJob = () => {
      if (isOpen(current)) letGo(cancel(job.id));
    };
    signal?.addEventListener('abort', stopJob);
    try {
      if (signal?.aborted) {
        stopJob();
        throw reasonOf(signal);
      }
      const longestPollMs = (firstPollMs * LONGEST_RETRY_MS) / FIRST_POLL_MS;
      for (let delay = firstPollMs; isOpen(current); delay = Math.min(delay * GROWTH, longestPollMs)) {
        onStatus?.(current);
        await pause(delay, signal);
        current = await retryTransient(() => status(job.id, signal), signal, delay);
      }
      if (current.status === 'canceled') throw reasonOf(signal);
      if (current.status !== 'done') throw new DocumentJobError(current);
      onStatus?.(current);
      return await retryTransient(() => result(job.id, signal), signal);
    } catch (failure) {
      if (signal?.aborted) throw reasonOf(signal);
      stopJob();
      throw failure;
    } finally {
      signal?.removeEventListener('abort', stopJob);
    }
  }

  /** Starts a job and follows it, or falls back where the server knows none. */
  async function run(
    start: (requestId: string) => Promise<DocumentJob>,
    fallback: () => Promise<unknown>,
    options: JobOptions = {},
  ): Promise<unknown> {
    const requestId = options.requestId || randomId();
    let job: DocumentJob;
    try {
      job = await start(requestId);
    } catch (failure) {
      const isCancelled = options.signal?.aborted;
      if (!isCancelled && isEndpointMissing(failure)) return fallback();
      // The job may have begun all the same.
      if (isCancelled || isTransient(failure)) letGo(cancelRequest(requestId));
      throw isCancelled ? reasonOf(options.signal) : failure;
    }
    options.onJob?.(job.id);
    return follow(job, options);
  }

  return {
    startConvert,
    startImport,
    status,
    result,
    cancel,
    cancelRequest,
    retry,
    follow,
    run,
    /** Follows a job that was started before the page was loaded anew. */
    resume: async (id: string, options: FollowOptions = {}) =>
      follow(await retryTransient(() => status(id, options.signal), options.signal), options),
    continueFailed: async (id: string, options: JobOptions = {}) => {
      options.onJob?.(id);
      return follow(await retry(id), options);
    },
    convert: (request: ConvertRequest, options: JobOptions = {}) => {
      const { signal } = options;
      return run(
        (requestId) => startConvert({ ...request, requestId }, signal),
        () => documents.convert(request, { signal }),
        { ...options, requestId: request.requestId || options.requestId },
      );
    },
    importFile: (request: ImportRequest, options: JobOptions = {}) => {
      const { signal } = options;
      return run(
        (requestId) => startImport({ ...request, requestId }, signal),
        () => reader.importFile(request, { signal }),
        options,
      );
    },
  };
}

function readJob(answer: unknown): DocumentJob {
  const { id, status, ...rest } = fieldsOf(answer);
  if (typeof id !== 'string' || typeof status !== 'string') throw new Error('The server answered with no document job');
  return { ...rest, id, status };
}

function isOpen({ status }: DocumentJob): boolean {
  return status === 'queued' || status === 'running';
}

/** Repeats a question for as long as its failures may pass. */
async function retryTransient<Result>(
  ask: () => Promise<Result>,
  signal: AbortSignal | undefined,
  firstDelayMs = FIRST_POLL_MS,
): Promise<Result> {
  for (let delay = firstDelayMs; ; delay = Math.min(delay * GROWTH, LONGEST_RETRY_MS)) {
    if (signal?.aborted) throw reasonOf(signal);
    try {
      return await ask();
    } catch (failure) {
      if (!signal?.aborted && !isTransient(failure)) throw failure;
    }
    await pause(delay, signal);
  }
}

function isTransient(failure: unknown): boolean {
  if (failure instanceof ApiNetworkError) return true;
  if (!(failure instanceof ApiError) || failure instanceof DocumentJobError) return false;
  const { status, code } = failure;
  return status >= 500 || status === 429 || status === 408 || code === 'DOCUMENT_JOB_NOT_READY';
}

function isEndpointMissing(failure: unknown): boolean {
  return failure instanceof ApiError && failure.code === '' && (failure.status === 404 || failure.status === 405);
}

function reasonOf(signal: AbortSignal | undefined): unknown {
  return signal?.reason ?? abortError();
}

/** A cancellation that doesn't arrive must not hide why the caller gave up. */
function letGo(cancellation: Promise<unknown>): void {
  cancellation.catch(() => undefined);
}
