/*
 * Tests what a chat is told about transcriptions, and the small helpers around them: job
 * summaries, attached files, empty transcripts and base64 input. These are called directly with
 * plain objects. The last test goes through the whole dispatch instead, with a host that hands
 * over no API at all.
 */
import { expect, test } from 'vitest';
import { createInjectedConnectorDispatch } from '../dispatch';
import { base64ToBlob } from './base64-blob';
import { attachedFileReference, connectorTranscribeJobSummary, markNoSpeech } from './transcription-jobs';

const under = { next_step: expect.stringContaining('keeps working on it') };
const done = { next_step: expect.stringContaining('saved as a note') };

// 29 seconds would round to 0 minutes and are told as 1; 150 seconds are 2.5 and become 3. A
// length of 0 and a total of 0 chunks are left out, and note_ids appears only from two notes on.
test.each([
  [
    { status: 'saving', title: null, file_name: 'a.ogg', seconds: 29, total_chunks: 10, processed_chunks: 4 },
    { name: 'a.ogg', minutes: 1, progress: '4/10', ...under },
  ],
  [
    { status: 'completed', seconds: 150, total_chunks: 0, note_id: 'n', note_ids: ['n'] },
    { minutes: 3, note_id: 'n', ...done },
  ],
  [
    { status: 'completed', note_id: 'n', note_ids: ['n', 'm'] },
    { note_id: 'n', note_ids: ['n', 'm'], ...done },
  ],
  [{ status: 'failed', seconds: 0, error: 'No sound.' }, { error: 'No sound.' }],
  [{ status: 'waiting' }, {}],
])('%j', (job, summary) => {
  expect(connectorTranscribeJobSummary({ id: 'ct_1', ...job })).toEqual({
    job_id: 'ct_1',
    status: job.status,
    ...summary,
  });
});

test('only a web address is an attached file', () => {
  expect(attachedFileReference({ download_url: 'HTTPS://a.example/b', file_name: '' })).toEqual({
    url: 'HTTPS://a.example/b',
  });
  for (const other of [undefined, 'https://a.example', { download_url: 'ftp://a.example/b' }]) {
    expect(attachedFileReference(other)).toBeNull();
  }
});

test('a transcript without a word says so, and one without a text stays as it is', () => {
  expect(markNoSpeech({ text: ' \n' })).toMatchObject({
    no_speech: true,
    notice: expect.stringContaining('nothing failed'),
  });
  // toBe asks for the very same value, not for a copy that looks alike.
  for (const result of [{ text: 'Hi' }, {}, null]) expect(markNoSpeech(result)).toBe(result);
});

test('the bytes of a data URL come under the type that the caller says', async () => {
  // The type named inside the data URL gives way to the argument. The last byte, 255, shows that
  // values above 127 come through unchanged.
  const blob = base64ToBlob('data:audio/ogg;base64,T2dn/w==', 'audio/wav');
  expect([blob.type, [...new Uint8Array(await blob.arrayBuffer())]]).toEqual(['audio/wav', [79, 103, 103, 255]]);
});

test('a service that the host lacks is named by its tools, and all others work', async () => {
  const caller = { query: async () => [], mutation: async () => null };
  const { runRegisteredAction } = createInjectedConnectorDispatch({ caller, api: {} });
  const [usage, history] = [await runRegisteredAction('usage.get', {}), await runRegisteredAction('history.list', {})];
  expect(usage.content[0]?.text).toBe('usage is not available on this assistant connection.');
  expect(history.structuredContent).toEqual({ data: [] });
});
