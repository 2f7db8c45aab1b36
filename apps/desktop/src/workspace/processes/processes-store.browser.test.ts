/*
 * Drives the shared processes store through its own actions and checks what ends up in its list,
 * in localStorage, in the dock and among the notices. Each test begins signed in as `ana` under
 * fake timers; afterwards the account is taken away and the storage emptied, because the store
 * lives as long as the module and would carry its state into the next test. The clock moves just
 * where a test advances it, so the delays of writes and of the dock can be checked to the
 * millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PROCESS_INTERRUPTED_SENTINEL } from '@/domain/processes/process-record';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { storeBeforeClosing } from '@/window/close-list';
import { finishDockItem, useProcessDockStore } from './dock-view';
import { useProcessesStore } from './processes-store';
import { noteTranscriptionQualityWarning, useTranscriptionQualityStore } from './quality-notices';
import { registerProcess } from './register-process';
import { selectActiveDockView, selectQueueState } from './views';

const store = useProcessesStore.getState;
const processOf = (id: string) => store().localProcesses.find((process) => process.id === id);
const notices = (context: string) =>
  useNotificationsStore
    .getState()
    .items.filter((item) => item.context === context)
    .map(({ message }) => message);

/** The app closes without a chance to write anything, and is opened again. */
function restart() {
  // The entries are copied before the sign-out and put back after it, so that whatever the switch
  // itself writes or removes is undone. The next sign-in then reads what was stored at the moment
  // of closing.
  const stored = Object.entries(localStorage);
  // `switchIdentity` returns early for the account it already has, so without this step the second
  // switch would not read the storage again.
  store().switchIdentity(null);
  localStorage.clear();
  for (const [key, value] of stored) localStorage.setItem(key, value);
  store().switchIdentity('ana');
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.now() });
  store().switchIdentity('ana');
});
afterEach(() => {
  // The spies go first, so that a `setItem` made to throw is no longer in the way when the
  // sign-out runs. The storage is emptied last, which also removes what the sign-out may write.
  vi.restoreAllMocks();
  vi.useRealTimers();
  store().switchIdentity(null);
  localStorage.clear();
});

const dictation = { type: 'dictation', title: 'Memo', stageLabelKey: 'processes.stageDictationRecording' } as const;
const transcription = { type: 'transcribe_file', title: 'Talk', stageLabelKey: 'transcribe.stagePreparing' } as const;

test('after a restart nothing counts as running that ended with the app', () => {
  const [take, talk, edit, ended] = [
    store().start(dictation),
    store().start(transcription),
    store().start({ type: 'ai_edit', title: 'Shorten', stageLabelKey: '' }),
    store().start({ ...dictation, documentId: 'note' }),
  ];
  // The total stays at the default of 1, so this is 1 of 1 and the process is full while it still
  // runs. That is why it comes back as completed, and not as interrupted like the two before it.
  store().setProgress(edit, 1);
  store().complete(ended);
  // Gives a write that still waits the time to run before the storage is copied.
  vi.advanceTimersByTime(2_000);
  restart();
  expect(processOf(take)).toMatchObject({ status: 'canceled', error: PROCESS_INTERRUPTED_SENTINEL });
  expect(processOf(talk)).toMatchObject({ status: 'failed', error: PROCESS_INTERRUPTED_SENTINEL });
  expect(processOf(edit)).toMatchObject({ status: 'completed', pct: 100 });
  expect(processOf(ended)).toMatchObject({ status: 'completed', documentId: 'note' });
});

test('steps are written once a second and when the page is hidden, starts and ends at once', () => {
  storeBeforeClosing();
  const setItem = vi.spyOn(Storage.prototype, 'setItem');
  const writes = () => setItem.mock.calls.filter(([key]) => key.startsWith('quenvarlis-local-processes')).length;
  const id = store().start({ ...transcription, total: 1_000 });
  expect(writes()).toBe(1);
  // Three seconds; the writes wait for a quiet moment in each.
  for (let done = 1; done <= 30; done += 1) {
    store().setProgress(id, done);
    store().appendEvent(id, { message: 'heartbeat' });
    vi.advanceTimersByTime(100);
  }
  // Thirty rounds with two steps each add just two writes to the one of the start. The steps after
  // those are still waiting, and `pagehide` brings their write at once as the fourth.
  expect(writes()).toBe(3);
  window.dispatchEvent(new Event('pagehide'));
  expect(writes()).toBe(4);
  // A change of status and an end are both written without delay, which makes six. The five
  // seconds after them show that no delayed write was left over.
  store().setStatus(id, 'paused');
  store().complete(id);
  expect(writes()).toBe(6);
  vi.advanceTimersByTime(5_000);
  expect(writes()).toBe(6);
});

test('with a full storage a process starts, ends and is told all the same', () => {
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  });
  const id = store().start(dictation);
  store().setProgress(id, 1);
  store().complete(id);
  expect(processOf(id)?.status).toBe('completed');
  expect(notices('process.dictation')).toEqual([
    '[dictation] Memo: completed',
    '[dictation] Memo: progress updated',
    '[dictation] Memo: started',
  ]);
  // The writes of the start and of the end both fail, but the person hears of it once.
  expect(notices('processes.persist')).toEqual([expect.stringContaining('no room')]);
  expect(notices('processes.startedHere')).toEqual([]);
  setItem.mockRestore();
  // A write carries the whole list, so this one step is enough to store the process that found no
  // room before.
  store().appendEvent(id, { message: 'Room again' });
  vi.advanceTimersByTime(2_000);
  restart();
  expect(processOf(id)?.events).toMatchObject([{ message: 'Room again' }]);
});

test('each account has its own processes, and its own notices of them', () => {
  const id = store().start(dictation);
  store().registerDock({ id, kind: 'mic', status: 'running', label: 'Memo' });
  store().setProgress(id, 1);
  // No time has passed since the step, so its delayed write is still due. It must reach the
  // storage of `ana` all the same, which the last line checks.
  store().switchIdentity('ben');
  expect(store()).toMatchObject({ localProcesses: [], dockOrder: [], globalPaused: false });
  expect(notices('process.dictation')).toEqual([]);
  store().switchIdentity('ana');
  expect(processOf(id)).toMatchObject({ done: 1 });
});

test('a failure keeps its code, and a retry begins anew', () => {
  const id = store().start(transcription);
  store().setProgress(id, 1);
  store().fail(id, 'Too slow (RESULT_TIMEOUT)');
  // Neither the same words without their code nor null may replace the error that has the code.
  for (const repeated of ['Too slow', null]) {
    store().fail(id, repeated);
    expect(processOf(id)?.error).toBe('Too slow (RESULT_TIMEOUT)');
  }
  // The step of 1 out of 1 left the process at 100%, which is how `setStatus` tells a retry and
  // sets the counts back to 0.
  store().setStatus(id, 'running');
  expect(processOf(id)).toMatchObject({ status: 'running', error: null, done: 0, total: 0, pct: 0 });
});

test('a late report from elsewhere changes nothing, an end always does', () => {
  const id = store().start({ ...transcription, total: 10, documentId: 'note' });
  store().setProgress(id, 5);
  const { type, title, stageLabelKey, createdAt } = processOf(id) ?? expect.fail();
  const earlier = new Date(Date.now() - 60_000).toISOString();
  const report = { id, type, title, stageLabelKey, createdAt, updatedAt: earlier, done: 4, total: 10 };
  // Older by a minute and with 4 done against 5, so it is dropped as stale. The next report is
  // just as old, but it brings the end and is taken; it names no document, so `note` stays.
  store().upsertExternal({ ...report, status: 'running' });
  expect(processOf(id)).toMatchObject({ done: 5, pct: 50 });
  store().upsertExternal({ ...report, status: 'completed', done: 10 });
  expect(processOf(id)).toMatchObject({ status: 'completed', documentId: 'note', pct: 100 });
  // This one is newer and has more done, and is refused still, because an ended process isn't
  // reopened by a report.
  store().upsertExternal({ ...report, status: 'running', done: 11, updatedAt: new Date(Date.now() + 1).toISOString() });
  expect(processOf(id)?.status).toBe('completed');
});

test('a transcription in doubt says so, once', () => {
  const id = store().start(transcription);
  noteTranscriptionQualityWarning(id, 'repetitive_text_detected');
  store().complete(id, 'transcribe.completed');
  // The first end used up the noted code. The second finds the quality stage on the process and
  // keeps it, without another notice.
  store().complete(id, 'transcribe.completed');
  expect(processOf(id)?.stageLabelKey).toBe('transcribe.quality.repetitive_text_detected');
  expect([...useTranscriptionQualityStore.getState().byBlock]).toEqual([[`tx-${id}`, 'repetitive_text_detected']]);
  expect(notices('transcription.quality')).toEqual([expect.stringContaining('“Talk”')]);
});

test('the ninth run waits until one is released, and all can be paused', async () => {
  const started: number[] = [];
  const pause = vi.fn<() => void>();
  const resume = vi.fn<() => void>();
  const runs = Array.from({ length: 10 }, (_, index) =>
    store().enqueueRun({ kind: 'upload', label: `${index}`, run: () => started.push(index), pause, resume }),
  );
  await Promise.resolve();
  expect(started).toHaveLength(8);
  // Releasing one of the eight makes room for the ninth run, which has index 8.
  store().releaseRun(runs[3] ?? '');
  await Promise.resolve();
  expect(started.at(-1)).toBe(8);

  store().pauseAll();
  store().releaseRun(runs[0] ?? '');
  await Promise.resolve();
  expect(pause).toHaveBeenCalledTimes(8);
  // Two of the ten runs are released, so seven work and the last one waits: while all is paused, a
  // free place isn't filled.
  expect(selectQueueState(store())).toEqual({ running: 7, queued: 1, maxConcurrency: 8, globalPaused: true });
  store().resumeAll();
  await Promise.resolve();
  // Seven are resumed, as the tenth run starts only now and was never paused.
  expect(resume).toHaveBeenCalledTimes(7);
  expect(started.at(-1)).toBe(9);
  store().setMaxConcurrency(Number.NaN);
  expect(store().maxConcurrency).toBe(1);
  store().setMaxConcurrency(8.7);
  expect(store().maxConcurrency).toBe(8);
});

test('the dock shows a job with its controls until a moment after its end', () => {
  const cancel = vi.fn<() => void>();
  const job = registerProcess({ ...transcription, total: 4, actions: { cancel }, dockLabel: 'Talk.mp3' });
  job.progress(1);
  const shown = () => useProcessDockStore.getState().list();
  expect(shown()).toMatchObject([
    { id: job.id, progress: 0.25, label: 'Talk.mp3', kind: 'transcribe', canCancel: true, canPause: false },
  ]);
  // The dock may report a share without counts: `pct` becomes 50 while `done` stays at 1. For the
  // process, `finishing` is still `running`.
  store().updateDock(job.id, { status: 'finishing', progress: 0.5 });
  expect(processOf(job.id)).toMatchObject({ status: 'running', done: 1, pct: 50 });

  job.fail('No text came');
  const { localProcesses, processActions, dockEntities } = store();
  expect(processActions.get(job.id)).toEqual({});
  expect(selectActiveDockView(localProcesses, processActions, [], dockEntities)).toEqual([]);
  vi.advanceTimersByTime(7_999);
  expect(shown()).toMatchObject([{ status: 'failed', error: 'No text came' }]);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual([]);

  const other = registerProcess({ ...dictation, indeterminate: true, dockKind: 'mic' });
  expect(shown()[0]?.progress).toBeUndefined();
  finishDockItem(other.id);
  expect(processOf(other.id)).toMatchObject({ status: 'completed', pct: 100 });
  // Going back to running calls off the removal that the end had set, so the entry outlasts the
  // 2,500 ms.
  store().updateDock(other.id, { status: 'running' });
  vi.advanceTimersByTime(2_500);
  expect(shown()).toHaveLength(1);
  finishDockItem(other.id);
  store().updateDock(other.id, { status: 'running' });
  vi.advanceTimersByTime(2_000);
  finishDockItem(other.id);
  // The delay counts from the latest end. The earlier one is 4,499 ms ago by now, and its timer
  // must not have taken the entry away.
  vi.advanceTimersByTime(2_499);
  expect(shown()).toHaveLength(1);
});
