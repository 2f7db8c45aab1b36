/*
 * Uploads a form through the API client in a browser, against a test cloud that is started before
 * each test and stopped after it. `order` tells that cloud how to answer the upload path and must
 * be awaited before `upload` starts. `upload` gives back the pending result and a spy that records
 * progress.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { createApiClient } from './client';

const PATH = '/v1/transcribe/jobs/1/chunks/upload';

let url: string;

beforeEach(async () => {
  url = await commands.startCloud();
});
afterEach(() => commands.stopCloud(url));

const order = (fault: object) =>
  fetch(`${url}/control/faults`, { method: 'POST', body: JSON.stringify({ call: PATH, ...fault }) });

function upload(options: { signal?: AbortSignal; idleTimeoutMs: number }) {
  const onActivity = vi.fn();
  const form = new FormData();
  form.set('audio', new Blob([new Uint8Array(300_000)]), 'audio.wav');
  const done = createApiClient({ baseUrl: url }).postFormData(PATH, form, { ...options, onActivity });
  return { done, onActivity };
}

test('an upload lasts as long as something moves', async () => {
  const answer = { received: 'mañana, y después también' };
  // The answer alone takes longer than the pause that is allowed.
  await order({ status: 200, body: answer, pauseMs: 50 });
  // Progress of the answer restarts the 1,500 ms just as progress of the upload does.
  const { done, onActivity } = upload({ idleTimeoutMs: 1_500 });
  await expect(done).resolves.toEqual(answer);
  expect(onActivity).toHaveBeenCalled();
});

test('an upload that stands still, is refused, loses its line or is cancelled fails as each does', async () => {
  await order({ silent: true });
  await expect(upload({ idleTimeoutMs: 300 }).done).rejects.toThrow(/^Network .*: No upload progress for 300 ms$/);
  // The code is read from the header; the body holds only the detail. The 9,000 ms keep the idle
  // pause from ending the upload first.
  await order({ status: 409, headers: { 'x-quenvarlis-error-code': 'gone' }, body: { detail: 'Too late' } });
  await expect(upload({ idleTimeoutMs: 9_000 }).done).rejects.toMatchObject({ status: 409, code: 'gone' });
  await order({ status: 200, body: {}, cutAfterBytes: 1 });
  await expect(upload({ idleTimeoutMs: 9_000 }).done).rejects.toMatchObject({
    name: 'ApiNetworkError',
    method: 'POST',
  });

  await order({ silent: true });
  const cancelled = new AbortController();
  const { done, onActivity } = upload({ signal: cancelled.signal, idleTimeoutMs: 9_000 });
  // The abort must hit a request under way; without this wait it could come before anything was
  // sent.
  await expect.poll(() => onActivity.mock.calls.length).toBeGreaterThan(0);
  cancelled.abort();
  await expect(done).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });
  const sent = async () => (await (await fetch(`${url}/control/requests`)).json()).length;
  const before = await sent();
  // The signal is already aborted, so the client rejects before it sends; the unchanged count of
  // requests shows it.
  await expect(upload({ signal: cancelled.signal, idleTimeoutMs: 9_000 }).done).rejects.toThrow('Aborted');
  expect(await sent()).toBe(before);
});
