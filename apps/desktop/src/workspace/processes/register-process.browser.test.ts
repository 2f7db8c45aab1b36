/*
 * Presses, settles and removes work registered through registerProcess, and compares what the
 * store of processes, the dock and the work itself then say. The work is a promise that the test
 * settles by hand, so no timer decides when it ends. Runs and aborts arrive in microtasks, which
 * buttonsOf lets pass before a check. The tests share one store, so what one leaves behind could
 * count in the next.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useProcessDockStore } from './dock-view';
import { offeredControls } from './process-actions';
import { useProcessesStore } from './processes-store';
import { registerProcess, type WorkHandle } from './register-process';

const store = useProcessesStore.getState;
const AT_ONCE = 2;

beforeEach(() => {
  store().switchIdentity('ana');
  store().setMaxConcurrency(AT_ONCE);
});
afterEach(() => {
  store().switchIdentity(null);
  store().setMaxConcurrency(8);
  localStorage.clear();
});

const look = { type: 'note_import', title: 'Letters', stageLabelKey: '' } as const;
const processOf = (id: string) => store().localProcesses.find((process) => process.id === id);

/** What a person can press, also after what was pressed has had its effect. */
async function buttonsOf(id: string) {
  // begin starts a run and aborts its signal through queueMicrotask, and a pause takes effect
  // after an await. Twenty turns let such chains finish; a longer one would need more.
  for (let turn = 0; turn < 20; turn += 1) await Promise.resolve();
  const process = processOf(id);
  return process ? offeredControls(process.status, store().processActions.get(id)) : {};
}
const namesOf = (buttons: object) => Object.entries(buttons).flatMap(([name, press]) => (press ? [name] : []));

/** Work that goes on until the test ends it. */
function startWork(startsAtOnce = false) {
  // isOver begins as true because queued work hasn't been called yet; run turns it to false. Until
  // then finish and fail do nothing, so settling waiting work has no effect.
  const work = { isPaused: false, isOver: true, isAskedTwice: false, startsAtOnce, finish: () => {}, fail: () => {} };
  const setPaused = (isPaused: boolean) => {
    // Must come before the assignment below, for it compares the wish with the state so far: a
    // pause while paused sets it.
    work.isAskedTwice ||= work.isPaused === isPaused;
    work.isPaused = isPaused;
  };
  const { id } = registerProcess({
    ...look,
    startsAtOnce,
    actions: { pause: () => setPaused(true), resume: () => setPaused(false) },
    run: ({ signal }) =>
      new Promise<void>((resolve, reject) => {
        Object.assign(work, { isPaused: false, isOver: false, finish: resolve, fail: () => reject(new Error('Torn')) });
        signal.addEventListener('abort', () => (work.isOver = true));
      }),
  });
  return { id, work };
}

const BUTTONS = {
  queued: ['cancel'],
  running: ['pause', 'cancel'],
  paused: ['resume', 'cancel'],
  failed: ['retry'],
  completed: [],
  canceled: [],
};

test('whatever is pressed, each work does what its process says, and nobody waits while there is room', async () => {
  const step = fc.record({
    do: fc.constantFrom('start', 'start', 'answer', 'press', 'press', 'press', 'finish', 'fail', 'remove', 'all'),
    at: fc.nat(1_000),
  });
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 60, size: 'max' }), async (steps) => {
      const started: ReturnType<typeof startWork>[] = [];
      for (const { do: act, at } of steps) {
        // With 7 and three works this is the one at index 1, and of two buttons 7 % 2 picks the
        // second. Before the first start the remainder is NaN and nothing is chosen, so presses
        // and removals are skipped.
        const one = started[at % started.length];
        if (act === 'start' || act === 'answer') started.push(startWork(act === 'answer'));
        else if (act === 'all') store()[store().globalPaused ? 'resumeAll' : 'pauseAll']();
        else if (one && act === 'press') {
          const presses = Object.values(await buttonsOf(one.id)).filter((press) => press !== undefined);
          presses[at % presses.length]?.();
        } else if (one && act === 'remove') store().remove(one.id);
        else if (one && act !== 'remove' && act !== 'press') one.work[act]();

        for (const { id, work } of started) {
          const buttons = namesOf(await buttonsOf(id));
          const status = processOf(id)?.status;
          expect(buttons).toEqual(status ? BUTTONS[status] : []);
          expect(work.isOver).toBe(status !== 'running' && status !== 'paused');
          if (!work.isOver) expect(work).toMatchObject({ isPaused: status === 'paused', isAskedTwice: false });
          const inDock = useProcessDockStore.getState().items.get(id)?.status;
          expect(inDock).toBe(status === 'queued' ? 'starting' : status);
        }
        const waiting = started.filter(({ id }) => processOf(id)?.status === 'queued').length;
        // Paused work keeps its place and is counted. Work that starts at once doesn't pass
        // through the queue and takes none of the two places.
        const atWork = started.filter(({ work }) => !work.isOver && !work.startsAtOnce).length;
        expect([atWork, waiting]).toEqual([store().activeRuns.length, store().runQueue.length]);
        expect(atWork).toBeLessThanOrEqual(AT_ONCE);
        if (waiting > 0 && !store().globalPaused) expect(atWork).toBe(AT_ONCE);
      }
      // beforeEach runs once for the whole test, not for each of the 60 sequences, so a sequence
      // must leave the store empty and not paused for the next.
      store().resumeAll();
      for (const { id } of started) store().remove(id);
      expect([...store().processActions, ...store().activeRuns, ...store().runQueue]).toEqual([]);
    }),
    { numRuns: 60, seed: 3 },
  );
}, 60_000);

test('a second try begins anew, and the first one is heard no more', async () => {
  const tries: (WorkHandle & { readonly finish: () => void; readonly fail: (failure: Error) => void })[] = [];
  const run = (work: WorkHandle) => new Promise<void>((finish, fail) => void tries.push({ ...work, finish, fail }));
  const letters = { ...look, id: 'import', total: 10, completedLabelKey: 'done', run };
  registerProcess(letters);
  registerProcess(letters);
  await buttonsOf('import');
  expect(tries).toHaveLength(1);
  tries[0]?.progress(4);
  tries[0]?.fail(new TypeError('Failed to fetch'));
  const { retry } = await buttonsOf('import');
  expect(processOf('import')).toMatchObject({ status: 'failed', pct: 40, error: expect.stringContaining('(NETWORK') });

  retry?.();
  // The first press has already put the id back into atWork, so this one starts no third try.
  retry?.();
  await buttonsOf('import');
  expect(processOf('import')).toMatchObject({ status: 'running', pct: 0, error: null });
  // isCurrent compares signals, not ids: the id is in atWork again, but with the signal of the
  // second try, so reports of the first are dropped.
  tries[0]?.progress(9);
  tries[0]?.stage('late');
  expect(processOf('import')).toMatchObject({ done: 0, stageLabelKey: '' });
  tries[1]?.finish();
  await buttonsOf('import');
  expect([tries.length, processOf('import')?.stageLabelKey]).toEqual([2, 'done']);
});

test.each([
  ['the person ends it by force', (id: string) => store().forceEnd(id)],
  ['another one signs in', () => store().switchIdentity('ben')],
])('work hears that it is over when %s', async (_what, end) => {
  const { id, work } = startWork();
  await buttonsOf(id);
  end(id);
  // The abort comes a microtask after the status changes or the process disappears, hence the wait
  // before the check.
  await buttonsOf(id);
  expect(work.isOver).toBe(true);
  work.finish();
  await buttonsOf(id);
  expect(processOf(id)?.status).not.toBe('completed');
});

test('what could not be paused still runs, and says why', async () => {
  const pause = vi.fn().mockRejectedValue(new Error('The recorder is busy'));
  const { id } = registerProcess({ ...look, run: () => new Promise(() => {}), actions: { pause, resume: pause } });
  const buttons = await buttonsOf(id);
  buttons.pause?.();
  // The first press still awaits its control, so isPressed turns this one away. The status changes
  // only after the control has succeeded, so a rejection leaves it at running.
  buttons.pause?.();
  await buttonsOf(id);
  expect([pause.mock.calls.length, processOf(id)?.status]).toEqual([1, 'running']);
  expect(useNotificationsStore.getState().items[0]?.message).toBe('The recorder is busy');
});

test('work that keeps its own states tells them once, and every screen follows', () => {
  const actions = { pause: vi.fn(), resume: vi.fn(), cancel: vi.fn() };
  // Without run there is no queue and no steering: the functions reach the dock as they are, and a
  // press alone doesn't change the status.
  const { id, complete } = registerProcess({ ...look, actions });
  const shown = () => useProcessDockStore.getState().items.get(id);
  store().setStatus(id, 'paused');
  expect(shown()).toMatchObject({ status: 'paused', resume: actions.resume });
  store().setStatus(id, 'running');
  store().setProgress(id, 1, 4);
  expect(shown()).toMatchObject({ status: 'running', progress: 0.25 });
  complete();
  // Completion fills the bar, though 1 of 4 was the last step reported.
  expect(shown()).toMatchObject({ status: 'completed', progress: 1, canCancel: false });
});
