/*
 * Tests the transcription log in two ways: with random steps in two simulated windows, and with
 * stored text that can't be read. Each simulated window has its own jobs and its own opened log
 * but shares local storage, so it learns of the other's work through a sync. A map beside them
 * records what the steps should leave, and both windows have to match it at the end.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import type { TranscriptionJob } from './job';
import { followLog } from './job-book';
import { openTranscriptionLog } from './job-log';

const KEY = 'quenvarlis-transcription-jobs-v1:ana';

beforeEach(() => localStorage.clear());
afterEach(() => delete window.quenvarlis);

const job = (id: string, changes: Partial<TranscriptionJob> = {}): TranscriptionJob => ({
  id,
  status: 'pending',
  total_chunks: 0,
  processed_chunks: 0,
  filename: id,
  inlineCapture: false,
  documentId: null,
  folderId: null,
  blockId: `tx-${id}`,
  startedAt: 0,
  ...changes,
});

/** As a window has them. */
function openJobs() {
  const log = openTranscriptionLog('ana');
  let last = Promise.resolve();
  const here = {
    jobs: [] as readonly TranscriptionJob[],
    // Syncs of one window queue up, so each starts from the jobs that the one before has left.
    sync: () => (last = last.then(syncNow)),
  };
  const syncNow = async () => {
    // Steps may replace the jobs while the sync runs, so followLog gets them both as they are now
    // and as they were handed to the log.
    const written = here.jobs;
    here.jobs = followLog(here.jobs, written, (await log.sync(written)).jobs);
  };
  return here;
}

const step = fc.record({
  place: fc.nat(1),
  act: fc.constantFrom('add', 'change', 'change', 'remove', 'sync', 'sync' as const),
  choice: fc.nat(9),
});

test('windows write into one log at the same time, and none wipes out what another did', async () => {
  const walk = async (steps: readonly (typeof step extends fc.Arbitrary<infer Step> ? Step : never)[]) => {
    localStorage.clear();
    const windows = [openJobs(), openJobs()];
    const expected = new Map<string, number>();
    const syncs: Promise<void>[] = [];
    for (const [count, { place, act, choice }] of steps.entries()) {
      const here = windows[place];
      // Only one window works on a job.
      const own = here?.jobs.filter(({ id }) => id.startsWith(String(place))) ?? [];
      // With three own jobs, choice 7 picks index 1. With none, the divisor stays 1, the id is
      // undefined, and change and remove do nothing.
      const { id } = own[choice % Math.max(1, own.length)] ?? {};
      if (!here) continue;
      if (act === 'sync') syncs.push(here.sync());
      if (act === 'add') {
        here.jobs = [...here.jobs, job(`${place}-${count}`)];
        expected.set(`${place}-${count}`, 0);
      }
      if (act === 'change' && id) {
        // The log notices a change by identity, so the changed job has to be a new object.
        here.jobs = here.jobs.map((each) => (each.id === id ? { ...each, processed_chunks: count } : each));
        expected.set(id, count);
      }
      if (act === 'remove' && id) {
        here.jobs = here.jobs.filter((each) => each.id !== id);
        expected.delete(id);
      }
      // Choices 5 to 9 go on without waiting, so further steps can meet syncs that are still
      // running.
      if (choice < 5) await Promise.all(syncs);
    }
    await Promise.all(syncs);
    // Twice around, because the first window can take over what the second writes only after the
    // second has synced.
    for (const here of [...windows, ...windows]) await here.sync();
    for (const { jobs } of windows) {
      expect(new Map(jobs.map(({ id, processed_chunks: count }) => [id, count]))).toEqual(expected);
    }
  };
  await fc.assert(fc.asyncProperty(fc.array(step, { minLength: 5, maxLength: 25 }), walk), { numRuns: 60, seed: 1 });
});

test('what can’t be read isn’t lost: damaged jobs are kept aside, and a log that can’t be read is left alone', async () => {
  const stored = JSON.stringify([{ ...job('a'), destination: { kind: 'folder', id: 'x' } }, job('b')]);
  localStorage.setItem(KEY, stored);
  const { jobs } = await openTranscriptionLog('ana').sync([]);
  expect(jobs.map(({ id }) => id)).toEqual(['b']);
  const aside = Object.keys(localStorage).filter((key) => key.startsWith(`${KEY}:corrupt:`));
  expect(aside.map((key) => localStorage.getItem(key))).toEqual([stored]);

  const host = recordingHost();
  window.quenvarlis = host.bridge;
  const log = openTranscriptionLog('ana');
  host.answers.set('transcriptionCheckpoint', { ok: false });
  await expect(log.sync([job('c')])).rejects.toThrow(/can’t be read/);
  expect(host.calls.filter(({ member }) => member === 'transcriptionCheckpointSave')).toEqual([]);

  // A host that is new to the account takes over what the browser had.
  host.answers.set('transcriptionCheckpoint', { ok: true, raw: null });
  host.answers.set('transcriptionCheckpointSave', (_kind: string, _owner: string, raw: string) => ({ ok: true, raw }));
  // Job "b" comes from local storage, which the very first sync rewrote without "a".
  expect((await log.sync([job('c')])).jobs.map(({ id }) => id)).toEqual(['b', 'c']);
});
