/*
 * Puts the connector's speech, transcription, import, conversion and text tools to work against a
 * simulated cloud that can lose an answer or stay silent. What a tool says is held against the
 * cloud's own records: its requests, the usage and the stored notes. Several tests repeat a call
 * with the same request_id, which must not charge or save a second time.
 */
import { createApiClient, createConnectorTranscribeApi } from '@quenvarlis/api-client';
import { expect, test, vi } from 'vitest';
import { notesOf } from '../cloud/backend/notes/stored-notes';
import { FILES_PATH } from '../cloud/backend/stored-files';
import { numbersRecording } from '../sound/recording';
import { mcpWorld } from '../testing/mcp';

const ANA = 'ana@example.org';

async function world() {
  const { admit, cloud, connect } = await mcpWorld();
  const ana = await connect(admit(ANA));
  const account = cloud.accounts.byEmail(ANA)!;
  // The same server by its numeric address, so that links to stored files and the upload client
  // need no name lookup.
  const address = cloud.url.replace('cloud.localhost', '127.0.0.1');
  const read = async (tool: string, input?: object) => (await ana.read(tool, input)) as Record<string, unknown>;
  return { ana, read, cloud, account, address, notes: () => notesOf(cloud.databaseOf(account)).all() };
}

test('speech is charged once, however often one request asks for it', async () => {
  const { ana, read, cloud } = await world();
  const speech = { text: 'High tide is at noon.', request_id: 'turn.7:speech.1' };
  // The service does its work but its answer is cut off, so the first call fails. The later calls
  // carry the same request_id and get that one result, which is why usage stays at 1.
  cloud.order({ call: '/v1/tts', cutAfterBytes: 0 });
  expect((await ana.call('text_to_speech', speech)).isError).toBe(true);
  const spoken = await read('text_to_speech', speech);
  expect(spoken).toEqual({ audio_url: expect.stringMatching(/^(data:audio|http)/) });
  expect(await read('text_to_speech', speech)).toEqual(spoken);
  expect(await read('get_usage')).toMatchObject({ used: 1 });
  expect(await ana.read('get_history')).toMatchObject([{ module: 'tts', input_text: speech.text }]);
});

test('what is said is written down: in the call, behind a link, and in a file that the person sends up', async () => {
  const { read, cloud, address } = await world();
  // Three seconds from the number 3 on hold one number each: three, four, five.
  const recording = Buffer.from(numbersRecording({ seconds: 3, first: 3 }));
  const dictation = { audio_base64: `data:audio/wav;base64,${recording.toString('base64')}`, request_id: 'said' };
  expect(await read('dictate', dictation)).toEqual({ text: 'three four five' });

  cloud.files.set('said', new Blob([recording]));
  const started = await read('transcribe_url', { url: `${address}${FILES_PATH}said`, request_id: 'link' });
  // This starts a job that has no file yet. The person's own client then sends the bytes under the
  // job's id, here as one part from offset 0 that is as long as the whole, and finishes the
  // upload.
  const link = await read('transcribe_attachment', { request_id: 'file' });
  const token = await cloud.accounts.issueToken(cloud.accounts.byEmail(ANA)!);
  const api = createConnectorTranscribeApi(createApiClient({ baseUrl: address, token }));
  const part = { offset: 0, totalBytes: recording.length, fileName: 'a.wav', body: recording };
  await api.uploadPart(String(link['job_id']), part);
  await api.finishUpload(String(link['job_id']));
  for (const { job_id } of [started, link]) {
    // A failed expectation makes waitFor try again, so this polls until the job is completed and
    // then hands it on for its note_id.
    const done = await vi.waitFor(async () => {
      const job = await read('get_transcribe_job', { job_id });
      expect(job).toMatchObject({ status: 'completed', next_step: expect.stringContaining('saved as a note') });
      return job;
    });
    expect(await read('get_document', { id: done['note_id'] })).toMatchObject({ content: 'three four five' });
    expect(await read('get_transcribe_result', { job_id })).toEqual({ text: 'three four five' });
  }
});

test('a page whose answer was lost is not imported again', async () => {
  const { ana, read, cloud, address, notes } = await world();
  cloud.files.set('page', new Blob(['<title>Tides</title><p>High at <b>noon</b>.']));
  const page = { url: `${address}${FILES_PATH}page` };
  // Tags turn into spaces, hence the one before the full stop. With save false no note may appear.
  expect(await read('import_reader_url', { ...page, save: false })).toMatchObject({ text: 'Tides High at noon .' });
  expect(notes()).toEqual([]);

  // The first answer is the estimate.
  cloud.order({ call: '/v1/reader/import-url', delayMs: 1 });
  // The second request is the import itself. It saves the page, and then its answer is lost.
  cloud.order({ call: '/v1/reader/import-url', cutAfterBytes: 0 });
  const answers = [];
  // The first round can't tell whether the page was saved. The second has the same request_id and
  // must warn against a new one, which would import the page again.
  for (let time = 0; time < 2; time += 1) {
    answers.push((await ana.call('import_reader_url', { ...page, request_id: 'page' })).content[0]?.text);
  }
  expect(answers).toEqual([
    expect.stringContaining('not known whether this was applied'),
    expect.stringContaining('do not repeat the write with a new request_id'),
  ]);
  expect(notes()).toMatchObject([{ title: 'Tides' }]);
});

test('a file that needs no OCR is converted in one go', async () => {
  const { ana, read, cloud } = await world();
  const file = { file_base64: btoa('Plan'), filename: 'plan.txt', contentType: 'text/plain' };
  expect(await read('convert_note', { ...file, mode: 'commit' })).toMatchObject({ mode: 'commit', text: 'Plan' });
  // One request shows that no estimate went ahead of the conversion.
  expect(cloud.requests.filter(({ path }) => path === '/v1/documents/convert')).toHaveLength(1);
  const nothing = await ana.call('convert_note', { mode: 'commit' });
  expect(nothing).toMatchObject({ isError: true, content: [{ text: 'convert requires storageId or file_base64' }] });
});

test('a service that says nothing keeps no program waiting until it gives up', async () => {
  const { ana, cloud } = await world();
  cloud.order({ call: '/v1/translate', silent: true });
  // The official client gives a call up after a minute, which is three seconds here.
  const wait = setTimeout;
  // Long waits shrink to a twentieth: the 50 seconds that answeringInTime allows become 2.5, the
  // client's 60 become 3, so their order stays the same. Shorter timers keep their length. The
  // real function was kept aside because the stub would otherwise call itself.
  vi.stubGlobal('setTimeout', (run: () => void, ms = 0, ...args: []) => wait(run, ms > 40_000 ? ms / 20 : ms, ...args));
  const { content } = await ana.call('translate', { text: 'Tide', target_language: 'ES', request_id: 'tide' });
  vi.unstubAllGlobals();
  expect(content[0]?.text).toMatch('it is not known whether this was applied');
});

test('what no service could take is refused in words', async () => {
  const { ana } = await world();
  // A lone surrogate can't be encoded for a URL, and two dots as a path segment would lead to the
  // parent path. Both have to come back as a job that doesn't exist.
  const cases: [string, object, RegExp][] = [
    ['dictate', { audio_base64: 'not base64 !!', request_id: 'said' }, /its bytes must come as base64/],
    ['get_transcribe_job', { job_id: '\ud800' }, /^ENTITY_NOT_FOUND: /],
    ['get_transcribe_result', { job_id: '..' }, /^ENTITY_NOT_FOUND: /],
  ];
  for (const [tool, input, text] of cases) expect((await ana.call(tool, input)).content[0]?.text).toMatch(text);
});

test('texts are translated, edited and checked', async () => {
  const { read } = await world();
  const text = 'We met um, met at noon. Then we ate.';
  // In the last case the doubled word runs from 0 over 3 + 1 + 3 = 7 characters and is replaced by
  // a single one.
  const cases: [string, object, object][] = [
    ['translate', { text, target_language: 'ES' }, { text: `[es] ${text}` }],
    ['ai_edit', { text, mode: 'summarize' }, { text: 'We met um, met at noon.' }],
    ['check_grammar', { text: 'the the end' }, { findings: [{ offset: 0, length: 7, replacement: 'the' }] }],
  ];
  for (const [tool, input, answer] of cases) {
    expect(await read(tool, { ...input, request_id: tool })).toMatchObject(answer);
  }
});
