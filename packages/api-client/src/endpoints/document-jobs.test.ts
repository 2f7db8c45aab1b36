/*
 * Runs the document job calls against a simulated cloud and checks both what the caller gets and
 * which requests were sent. `openJobs` gives each test that uses the cloud its own signed-in
 * client, the job calls built on it and a list of requests made so far. Tests place special
 * answers with `cloud.order` before the call that should meet them. Cancellations are sent without
 * being awaited, so those requests are polled for instead of being read at once. The last test
 * replaces `get` and the timers, and needs no cloud.
 */
import { expect, test, vi } from 'vitest';
import { signedInClient } from '../../../../dev/testing/cloud-client';
import { createApiClient } from '../client';
import { createDocumentJobsApi, type DocumentJob } from './document-jobs';

const file = new File(['Año nuevo'], 'Acta.txt');
const JOBS = '/v1/documents/jobs';

async function openJobs() {
  const { client, cloud } = await signedInClient();
  // A function, not a list, so that `expect.poll` sees requests that arrive later. Job ids differ
  // from run to run, so a 36-character id is written as "id".
  const calls = () => cloud.requests.map(({ method, path }) => `${method} ${path.replace(/[\da-f-]{36}/, 'id')}`);
  return { jobs: createDocumentJobsApi(client), cloud, calls };
}

test('a document is converted by a job, and failed questions about it are asked again', async () => {
  const { jobs, cloud } = await openJobs();
  const seen: string[] = [];
  const onStatus = ({ id, status }: DocumentJob) => {
    if (seen.length === 0) cloud.order({ call: `${JOBS}/${id}`, status: 503, times: 3 });
    seen.push(status);
    // The job moves on with the cloud's clock: after one step of 600 it is still running, after
    // two it is done.
    cloud.moveClock(600);
  };
  const result = await jobs.convert({ file }, { firstPollMs: 1, onStatus, onJob: (id) => seen.push(typeof id) });
  expect(result).toMatchObject({ text: 'Año nuevo', title: 'Acta' });
  expect(seen).toEqual(['string', 'running', 'running', 'done']);
});

test('a server without jobs converts while the caller waits', async () => {
  const { jobs, cloud, calls } = await openJobs();
  // A 404 without an error code means that the route itself is unknown, so `run` falls back to the
  // waiting conversion.
  cloud.order({ call: JOBS, status: 404, body: { detail: 'Not Found' } });
  await expect(jobs.convert({ file })).resolves.toMatchObject({ text: 'Año nuevo' });
  expect(calls()).toEqual([`POST ${JOBS}`, 'POST /v1/documents/convert']);

  // The same 404 with a code is an answer about the document. It goes to the caller without a
  // fallback, so just one request joins the two before it.
  cloud.order({ call: JOBS, status: 404, body: { error: { code: 'UNKNOWN_STORAGE_ID' } } });
  await expect(jobs.convert({ storageId: 'x' })).rejects.toMatchObject({ code: 'UNKNOWN_STORAGE_ID' });
  expect(calls()).toHaveLength(3);
});

test('a caller who gives up cancels the job once, wherever it stands', async () => {
  const { jobs, cloud, calls } = await openJobs();
  const reason = new Error('The note was closed');
  const cancelled = new AbortController();
  // The abort comes inside the first report, before any question is sent. The listener in `follow`
  // cancels the job, and the catch block then throws the reason without cancelling again.
  const onStatus = () => cancelled.abort(reason);
  await expect(jobs.convert({ file }, { signal: cancelled.signal, onStatus })).rejects.toBe(reason);
  await expect.poll(calls).toEqual([`POST ${JOBS}`, `POST ${JOBS}/id/cancel`]);

  const job = await jobs.startConvert({ file });
  // This signal was aborted before `follow` began, so its listener would never fire; `follow` has
  // to check the signal itself. Start and cancel bring the count from 2 to 4.
  await expect(jobs.follow(job, { signal: cancelled.signal })).rejects.toBe(reason);
  await expect.poll(calls).toHaveLength(4);
  await expect(jobs.status(job.id)).resolves.toMatchObject({ status: 'canceled' });
  // No signal is passed here, so there is no reason to hand back and `reasonOf` makes a plain
  // abort error.
  await expect(jobs.resume(job.id)).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });

  cloud.order({ call: JOBS, silent: true });
  const early = new AbortController();
  const options = { signal: early.signal, requestId: 'r1' };
  const starting = expect(jobs.convert({ file }, options)).rejects.toBe(reason);
  // Aborting before the start has reached the cloud would test another case, so the test waits for
  // the request first.
  await expect.poll(() => cloud.requests.at(-1)?.path).toBe(JOBS);
  early.abort(reason);
  await starting;
  await expect
    .poll(() => cloud.requests.at(-1))
    .toMatchObject({ path: `${JOBS}/cancel-request`, body: '{"request_id":"r1"}' });
});

test('a start whose answer is lost is cancelled by its name', async () => {
  const { jobs, cloud } = await openJobs();
  // The job's id is lost with the answer, so only the request id chosen beforehand can name what
  // is to be cancelled.
  cloud.order({ call: JOBS, cutAfterBytes: 1 });
  await expect(jobs.convert({ file, requestId: 'r2' })).rejects.toMatchObject({ name: 'ApiNetworkError' });
  await expect
    .poll(() => cloud.requests.at(-1))
    .toMatchObject({ path: `${JOBS}/cancel-request`, body: '{"request_id":"r2"}' });
});

test('a job that fails tells why, and is not cancelled', async () => {
  const { jobs, cloud, calls } = await openJobs();
  const onStatus = () => cloud.moveClock(2_000);
  const scan = new File([new Uint8Array([0])], 'Scan.pdf');
  const failure = { name: 'DocumentJobError', status: 422, code: 'UNREADABLE_DOCUMENT', retryable: false };
  let jobId = '';
  const onJob = (id: string) => void (jobId = id);
  await expect(jobs.convert({ file: scan }, { firstPollMs: 1, onStatus, onJob })).rejects.toMatchObject(failure);
  // The retried job is followed like a new one and fails again. A failed job is no longer open, so
  // neither round sends a cancel.
  await expect(jobs.continueFailed(jobId, { firstPollMs: 1, onStatus })).rejects.toMatchObject({ ...failure, jobId });
  expect(calls()).toEqual([`POST ${JOBS}`, `GET ${JOBS}/id`, `POST ${JOBS}/id/retry`, `GET ${JOBS}/id`]);
});

test('questions about a long job become rarer, up to twenty times the first pause', async () => {
  vi.useFakeTimers();
  try {
    const asked = [Date.now()];
    // `push` returns the new length. With the start time already in the list, the 13th question
    // makes it 14 and ends the job, which gives 13 pauses.
    const get = async () => ({ id: '1', status: asked.push(Date.now()) < 14 ? 'running' : 'canceled' });
    const jobs = createDocumentJobsApi({ ...createApiClient({ baseUrl: '' }), get });
    const ended = expect(jobs.follow({ id: '1', status: 'queued' })).rejects.toThrow('Aborted');
    await vi.runAllTimersAsync();
    await ended;
    const pauses = asked.slice(1).map((time, index) => time - (asked[index] ?? 0));
    expect(pauses.slice(0, 3)).toEqual([500, 750, 1_125]);
    // Each pause is 1.5 times the last: the eighth is about 8,543 ms, and the ninth would be about
    // 12,814 but is held at 20 × 500 = 10,000.
    expect(pauses.slice(-3)).toEqual([10_000, 10_000, 10_000]);
  } finally {
    vi.useRealTimers();
  }
});
