/*
 * Plays two devices of one person: the store is this one, and direct calls of processesBackend
 * stand for the other. The tests compare the list here with the rows there after a sync, with
 * single calls delayed or refused on order and Date.now replaced where time matters. Sending isn't
 * awaited by the store, so checks of the backend are repeated until they hold. A new person for
 * each test keeps earlier rows out of the list.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { PROCESS_STALLED_SENTINEL } from '@/domain/processes/process-record';
import type { RemoteProcessPatch } from './processes-backend';

const cloud = await connectToCloud();
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { processesBackend } = await import('./processes-backend');
const { useProcessesStore } = await import('./processes-store');

const store = useProcessesStore.getState;
const processOf = (id: string) => store().localProcesses.find((process) => process.id === id);
const HOUR = 3_600_000;

let people = 0;
let owner = '';

beforeEach(async () => {
  owner = await cloud.signIn(`person${++people}@example.org`);
  await vi.waitFor(async () => expect(await callsOf('list')).not.toHaveLength(0));
});

const callsOf = async (name: string) => (await cloud.requests()).filter(({ call }) => call === `processes:${name}`);

const reading = { process_type: 'tts_read', title: 'Letters', status: 'running', stage_label_key: '' } as const;

/** What another device of the same person does. */
const elsewhere = (id: string, patch: RemoteProcessPatch = {}) =>
  processesBackend.upsert(owner, id, { ...reading, done: 0, total: 1, pct: 0, ...patch });
const thereOf = (id: string) => processesBackend.get(owner, id);

test('what another device does is listed, and goes on when this one was closed', async () => {
  await elsewhere('reading', { pct: 30, document_id: 'note' });
  await store().syncFromServer();
  const own = store().start({ type: 'transcribe_file', title: 'Talk', stageLabelKey: 'transcribe.stagePreparing' });
  await vi.waitFor(async () => expect((await thereOf(own)).status).toBe('running'));

  store().switchIdentity(null);
  store().switchIdentity(owner);
  expect(processOf('reading')).toMatchObject({ status: 'running', pct: 30, documentId: 'note' });
  expect(processOf(own)?.status).toBe('failed');
  // The backend may still have the process as running. A listing that finds an active row for a
  // process that has ended here sends that end, so other devices stop waiting.
  store().setRemoteSync(true);
  await vi.waitFor(async () => expect((await thereOf(own)).status).toBe('failed'));
});

test('an answer brings news without taking the history of a process', async () => {
  const id = store().start({ type: 'ai_edit', title: 'Shorten', stageLabelKey: '' });
  store().appendEvent(id, { message: 'Read the note' });
  await vi.waitFor(async () => expect((await thereOf(id)).title).toBe('Shorten'));
  // patchOf sends no events, so the row comes back without them. The merge takes the newer title
  // and carries over the history known here.
  await elsewhere(id, { process_type: 'ai_edit', title: 'Shorten more' });
  await store().syncFromServer();
  expect(processOf(id)).toMatchObject({ title: 'Shorten more', events: [{ message: 'Read the note' }] });

  // While the removal is held back, a listing may still contain the row; syncFromServer leaves out
  // the ids in removedProcesses, so it doesn't return.
  await cloud.order({ call: 'processes:remove', delayMs: 300 });
  store().remove(id);
  await store().syncFromServer();
  expect(processOf(id)).toBeUndefined();
  await vi.waitFor(() => expect(thereOf(id)).rejects.toThrow('Process not found'));
});

test('silent work is given up after two hours here, and after a day elsewhere', async () => {
  const upload = { process_type: 'transcribe_file', stage_label_key: 'transcribe.stageUploading' };
  const start = (id: string) =>
    store().start({ id, type: 'transcribe_file', title: 'Talk', stageLabelKey: upload.stage_label_key });
  await elsewhere('there', upload);
  start('here');
  start('watched');
  // Having actions is what marks a process as running here, and such a process isn't given up,
  // however long it is silent.
  store().setProcessActions('watched', { cancel: () => undefined });
  await vi.waitFor(async () => expect((await thereOf('watched')).status).toBe('running'));

  const syncIn = async (ms: number) => {
    const now = Date.now();
    // The clock is moved just for this sync and then restored, so 3 and 25 hours both count from
    // the present and don't add up.
    const clock = vi.spyOn(Date, 'now').mockReturnValue(now + ms);
    await store().syncFromServer();
    clock.mockRestore();
    return ['here', 'watched', 'there'].map((id) => processOf(id)?.status);
  };
  // Three hours are too long for what was started here, but a process from elsewhere is given up
  // only once it has also been silent for DAY_MS, as it is after 25 hours.
  expect(await syncIn(3 * HOUR)).toEqual(['failed', 'running', 'running']);
  expect(processOf('here')?.error).toBe(PROCESS_STALLED_SENTINEL);
  await vi.waitFor(async () => expect((await thereOf('here')).error).toBe(PROCESS_STALLED_SENTINEL));
  expect(await syncIn(25 * HOUR)).toEqual(['failed', 'running', 'failed']);
});

test('reading aloud is sent when it starts and ends, and an end that got lost is sent again', async () => {
  const before = (await callsOf('upsert')).length;
  const id = store().start({ type: 'tts_read', title: 'Letters', stageLabelKey: '', total: 20 });
  store().start({ type: 'dictation', title: 'Memo', stageLabelKey: '' });
  await vi.waitFor(async () => expect((await thereOf(id)).status).toBe('running'));
  for (let done = 1; done <= 10; done += 1) store().setProgress(id, done);
  await cloud.order({ call: 'processes:upsert', status: 400 });
  store().complete(id);
  await vi.waitFor(() => expect(notices('processes.upsertRemote')).toHaveLength(1));
  expect((await thereOf(id)).status).toBe('running');
  // The row is still running while the process has ended here, so it is sent again. That works
  // because the refused call took the status out of readingStatuses; otherwise the end would count
  // as already sent.
  await store().syncFromServer();
  await vi.waitFor(async () => expect((await thereOf(id)).status).toBe('completed'));
  // Three calls: the start, the refused end and the end sent again. The ten steps between left the
  // status at running, so they weren't sent.
  expect(await callsOf('upsert')).toHaveLength(before + 3);
});

test('what ended here has ended, though this computer’s clock is slow', async () => {
  // Two minutes behind, the end recorded here looks older than the backend's running row. By time
  // alone that row would win; hasEndedHere keeps the end.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 120_000);
  const id = store().start({ type: 'ai_edit', title: 'Shorten', stageLabelKey: '' });
  await vi.waitFor(async () => expect((await thereOf(id)).status).toBe('running'));
  await cloud.order({ call: 'processes:upsert', status: 400 });
  store().fail(id, 'No');
  await store().syncFromServer();
  expect(processOf(id)?.status).toBe('failed');
  await vi.waitFor(async () => expect((await thereOf(id)).status).toBe('failed'));
  clock.mockRestore();
});

const notices = (context: string) => useNotificationsStore.getState().items.filter((item) => item.context === context);

test('a late answer for one account never reaches the next', async () => {
  await elsewhere('reading');
  await cloud.order({ call: 'processes:list', delayMs: 300 });
  const late = store().syncFromServer();
  // The account changes while the list is under way, so isCurrent is false when it arrives and its
  // rows are dropped before they are merged.
  await cloud.signIn(`person${++people}@example.org`);
  await late;
  expect(store().localProcesses).toEqual([]);
});
