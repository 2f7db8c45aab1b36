/*
 * Checks what the endpoint modules put on the wire: paths and queries, form fields, upload parts,
 * repeated requests, the Accept header and time limits. Most tests call through a signed-in client
 * and then read the requests that the simulated cloud recorded, often just the last one, so calls
 * are awaited one by one. The tests of waiting and of time limits work without the cloud, on fake
 * timers or a replaced `postJson`. Where a rejection is expected under fake timers, the
 * expectation is attached before the clock moves, or the rejection would go unhandled.
 */
import { expect, test, vi } from 'vitest';
import { sentForm, signedInClient } from '../../../../dev/testing/cloud-client';
import { type ApiClient, createApiClient } from '../client';
import { ApiError } from '../errors';
import { createAdminApi } from './admin';
import { createAssistantApi } from './assistant';
import { createConnectorTranscribeApi } from './connector-transcribe';
import { createDictateApi } from './dictate';
import { createDocumentsApi } from './documents';
import { createReaderApi } from './reader';
import { withTaskWaitRetry } from './task-request';
import { createTranscribeApi } from './transcribe';
import { createTtsApi } from './tts';

test('whatever an id or a filter holds, the call reaches its own endpoint', async () => {
  const { client, cloud } = await signedInClient();
  const admin = createAdminApi(client);
  const connector = createConnectorTranscribeApi(client);
  const reader = createReaderApi(client);
  const transcribe = createTranscribeApi(client);
  const body = new Blob(['x']);
  // Each case pairs a call with the path and query it must produce. Slashes and question marks
  // inside an id are encoded, empty filters vanish, and a filter of 0 stays.
  const cases: readonly (readonly [() => Promise<unknown>, string])[] = [
    [() => transcribe.getResult('a/../b?c'), '/v1/transcribe/jobs/a%2F..%2Fb%3Fc/result'],
    [() => transcribe.getUploadState('a'), '/v1/transcribe/jobs/a/uploads?start=0'],
    [() => transcribe.audioUrl('../a b'), '/v1/transcribe/audio-url?path=..%2Fa%20b'],
    [
      () => connector.uploadPart('u/1', { offset: 0, totalBytes: 1, fileName: 'mi voz.ogg', body }),
      '/v1/transcribe/connector/uploads/u%2F1/parts?offset=0&total_bytes=1&file_name=mi+voz.ogg',
    ],
    [() => reader.listDocuments({ q: 'a&b' }), '/v1/reader/documents?q=a%26b'],
    [() => reader.listDocuments(), '/v1/reader/documents'],
    [() => admin.feedback(), '/v1/admin/feedback'],
    [() => admin.feedback('c', { status: 'new', kind: '' }), '/v1/admin/feedback?cursor=c&status=new'],
    [() => admin.overview(), '/v1/admin/overview'],
    [() => admin.overview('2026-01', true), '/v1/admin/overview?month=2026-01&include_internal=true'],
    [() => admin.analyticsUsers({ min_uses: 0, plan: '' }), '/v1/admin/analytics/users?min_uses=0'],
    [() => admin.analyticsSignups('a', 'b', 'c d'), '/v1/admin/analytics/signups?from=a&to=b&limit=25&cursor=c%20d'],
  ];
  for (const [call, expected] of cases) {
    // Many of these ids don't exist in the cloud. How the call ends is no matter here, as the
    // request has been recorded by then.
    await call().catch(() => undefined);
    const { path, query } = cloud.requests.at(-1)!;
    expect(path + query).toBe(expected);
  }

  const sent = cloud.requests.length;
  // Encoding leaves dots as they are, and a URL parser would resolve these segments away and so
  // reach another endpoint. Such ids have to be refused before sending, which the unchanged
  // request count shows.
  for (const id of ['.', '..']) {
    await expect(transcribe.deleteJob(id)).rejects.toThrow('Not a path of the API');
    await expect(reader.deleteBookmark(id)).rejects.toThrow('Not a path of the API');
    await expect(admin.feedbackImage('1', id)).rejects.toThrow('Not a path of the API');
  }
  expect(cloud.requests).toHaveLength(sent);
});

test('forms hold what was given, in the order and under the names that the server reads', async () => {
  const { client, cloud } = await signedInClient();
  // Returns the fields of the request just made, even if the cloud refused it. Calls must not
  // overlap, since it reads the last request.
  const formOf = async (call: Promise<unknown>) => {
    await call.catch(() => undefined);
    return sentForm(cloud.requests.at(-1)!);
  };
  const dictate = createDictateApi(client);
  const ogg = new Blob(['x'], { type: 'audio/ogg;codecs=opus' });
  const mp4 = new Blob(['x'], { type: 'audio/mp4' });
  // The codec suffix in the type doesn't hinder finding "ogg". `is_final: false` is sent, while
  // `practice: false` leaves no field.
  await expect(
    formOf(dictate.send({ audio: ogg, request_id: 'r', is_final: false, practice: false })),
  ).resolves.toEqual([
    ['request_id', 'r'],
    ['audio', 'file audio.ogg'],
    ['is_final', 'false'],
  ]);
  // Recordings of a type that isn't among the known formats are named as wav, and the empty prompt
  // is left out.
  await expect(formOf(dictate.send({ audio: mp4, prompt: '', practice: true }))).resolves.toEqual([
    ['audio', 'file audio.wav'],
    ['practice', 'true'],
  ]);
  const scan = new File(['x'], 'Acta.pdf');
  // The page limit of 0 must survive, as it differs from no limit given. The file keeps its own
  // name, and no filename field is added.
  await expect(
    formOf(createDocumentsApi(client).convert({ mode: 'estimate', file: scan, maxOcrPages: 0 })),
  ).resolves.toEqual([
    ['mode', 'estimate'],
    ['file', 'file Acta.pdf'],
    ['force_ocr', 'false'],
    ['max_ocr_pages', '0'],
  ]);
  // A plain Blob has no name, so the fallback is used; `save` is sent as true although nobody set
  // it.
  await expect(formOf(createReaderApi(client).importFile({ file: ogg }))).resolves.toEqual([
    ['file', 'file upload.bin'],
    ['save', 'true'],
  ]);
});

test('original audio goes up in parts that make the same bytes again', async () => {
  const { client, cloud } = await signedInClient();
  const transcribe = createTranscribeApi(client);
  const { id } = (await transcribe.createJob({ total_chunks: 0 })) as { id: string };
  // The pattern repeats every 251 bytes, which doesn't divide the part size, so two full parts in
  // the wrong order would not give the same bytes.
  const bytes = Uint8Array.from({ length: 12_000_000 }, (_, index) => (index * index) % 251);
  const answer = await transcribe.uploadOriginalAudio(id, { audio: new Blob([bytes]), filename: 'reunión.wav' });
  // 12,000,000 bytes make two full parts of 5,242,880 and a last one of 1,514,240. The result is
  // the answer to that last part, so it counts only those bytes.
  expect(answer).toMatchObject({ ok: true, bytes: 12_000_000 - 2 * 5_242_880 });
  expect(cloud.requests.filter(({ path }) => path.endsWith('/audio/original'))).toHaveLength(3);
  const { audio_url } = (await transcribe.getJob(id)) as { audio_url: string };
  // The job holds a full address, while `audioUrl` wants just the path of the stored sound, so the
  // route before it is cut off.
  const kept = new URL(audio_url).pathname.replace('/v1/transcribe/audio/', '');
  const { url } = (await transcribe.audioUrl(kept)) as { url: string };
  const stored = await (await fetch(url)).arrayBuffer();
  expect(Buffer.compare(Buffer.from(stored), bytes)).toBe(0);

  // Empty sound still goes up as one empty part; without it there would be no request and no
  // answer to return.
  const empty = (await transcribe.createJob({})) as { id: string };
  await expect(transcribe.uploadOriginalAudio(empty.id, { audio: new Blob([]) })).resolves.toMatchObject({ bytes: 0 });
});

const waiting = () => new ApiError(409, 'Wait', 'ASSISTANT_TASK_WAIT');

test('a step waits for the one before it, two minutes at most, and can be cancelled', async () => {
  vi.useFakeTimers();
  try {
    const start = Date.now();
    const tries: number[] = [];
    const call = () => {
      tries.push((Date.now() - start) / 1_000);
      return Promise.reject(waiting());
    };
    const gaveUp = expect(withTaskWaitRetry(call)).rejects.toMatchObject({ code: 'ASSISTANT_TASK_WAIT_TIMEOUT' });
    await vi.runAllTimersAsync();
    await gaveUp;
    // The waits are 1, 2, 4, 5 and 5 seconds, so the tries fall at 0, 1, 3, 7, 12 and 17.
    expect(tries.slice(0, 6)).toEqual([0, 1, 3, 7, 12, 17]);
    // From 7 on, 22 waits of 5 seconds lead to 117. The next try would come at 122, past the limit
    // of 120, so it gives up without waiting any more.
    expect(tries.at(-1)).toBe(117);

    const { signal, abort } = abortable();
    const cancelled = expect(withTaskWaitRetry(call, { signal })).rejects.toMatchObject({ name: 'AbortError' });
    // Half a second falls inside the first pause, so the abort has to end a wait, not a running
    // call.
    await vi.advanceTimersByTimeAsync(500);
    abort();
    await cancelled;
    // A cancelled pause must take its timer with it.
    expect(vi.getTimerCount()).toBe(0);
    // Another 409 is thrown at once; it is the code, not the status, that allows a repeat.
    await expect(withTaskWaitRetry(() => Promise.reject(new ApiError(409, 'No', 'OTHER')))).rejects.toThrow('No');
  } finally {
    vi.useRealTimers();
  }
});

function abortable() {
  const controller = new AbortController();
  // Wrapped in an arrow because `abort` is taken out of the object by its callers and would lose
  // its controller otherwise.
  return { signal: controller.signal, abort: () => controller.abort() };
}

test('a chat that had to wait asks again as the same request', async () => {
  const { client, cloud } = await signedInClient();
  const call = '/v1/assistant/chat';
  // The two orders are used up in turn: the first try is told to wait, the second gets the text.
  cloud.order({ call, status: 409, body: { error: { code: 'ASSISTANT_TASK_WAIT' } } });
  cloud.order({ call, status: 200, body: { text: 'Hola' } });
  await expect(createAssistantApi(client).chat({ text: 'Hola' })).resolves.toEqual({ text: 'Hola' });
  const [first, second] = cloud.requests.map(({ body }) => JSON.parse(body));
  expect(first).toEqual({ text: 'Hola', request_id: expect.stringMatching(/^[\da-f-]{36}$/) });
  // The id is made once, before the first try, so the repeat carries the same one.
  expect(second).toEqual(first);
});

test('only editorial and streamed turns are told event by event', async () => {
  const { client, cloud } = await signedInClient();
  const { agentTurn } = createAssistantApi(client);
  const messages = [{ role: 'user', content: 'Hola' }];
  const onStreamEvent = vi.fn();
  for (const kind of [{ profile: 'editorial' }, { stream: true }, { stream: false }]) {
    await expect(agentTurn({ ...kind, messages }, { onStreamEvent })).resolves.toMatchObject({ finish_reason: 'stop' });
  }
  const wanted = cloud.requests.map(({ headers }) => headers['accept']);
  expect(wanted).toEqual(['text/event-stream', 'text/event-stream', '*/*']);
  expect(onStreamEvent).toHaveBeenCalledTimes(4);
});

test('reading a long text aloud may take longer', async () => {
  const limits: unknown[] = [];
  // Stands in for the network and notes the time limit of each call; the texts are sent in turn,
  // so the limits keep their order.
  const postJson: ApiClient['postJson'] = async (_path, _body, options) => limits.push(options?.timeoutMs);
  const tts = createTtsApi({ ...createApiClient({ baseUrl: '' }), postJson });
  // One character past 900 already raises the limit from 30 to 35 seconds.
  for (const length of [900, 901, 2_701, 5_401]) await tts.synthesize({ text: 'a'.repeat(length) });
  expect(limits).toEqual([30_000, 35_000, 60_000, 85_000]);
});
