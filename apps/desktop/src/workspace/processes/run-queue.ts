/**
 * Lets only so many long runs work at once; the others wait in the order in which they came. The queue starts a run and never
 * watches it: whoever does the work calls `releaseRun` at its end. `registerProcess` does both.
 */
import { controlFlags, type ProcessActions, withActions } from './process-actions';
import {
  type ProcessesFields,
  type ProcessesPorts,
  pruneProcessActions,
  type QueuedRun,
  timedId,
} from './processes-state';

type NewRun = Omit<QueuedRun, 'id' | 'enqueuedAt'> &
  Pick<ProcessActions, 'pause' | 'resume'> & {
    /** That of the process behind the run, where there is one. */
    readonly id?: string;
  };

/** Whether a run that comes now starts at once. */
export function hasRoom({ globalPaused, activeRuns, runQueue: waiting, maxConcurrency }: ProcessesFields): boolean {
  return !globalPaused && waiting.length === 0 && activeRuns.length < maxConcurrency;
}

export function runQueue({ get, set }: ProcessesPorts) {
  /** Starts as many of the waiting runs as there is room for. */
  const pump = (): void => {
    const { globalPaused, activeRuns, runQueue: waiting, maxConcurrency } = get();
    const room = globalPaused ? 0 : Math.max(0, maxConcurrency - activeRuns.length);
    const starting = waiting.slice(0, room);
    if (starting.length === 0) return;
    set({ runQueue: waiting.slice(room), activeRuns: [...activeRuns, ...starting.map(({ id }) => id)] });
    // No feature's code runs in the middle of an action of the store.
    for (const { run } of starting) queueMicrotask(run);
  };

  /** The controls of the runs that have started. */
  const controls = (): readonly ProcessActions[] =>
    get().activeRuns.flatMap((id) => get().processActions.get(id) ?? []);

  return {
    /** Gives the id with which the run is released. */
    enqueueRun({ id = timedId('run'), pause, resume, ...run }: NewRun): string {
      const { runQueue: waiting, processActions } = get();
      set({
        runQueue: [...waiting, { ...run, id, enqueuedAt: Date.now() }],
        processActions: withActions(processActions, id, { ...(pause && { pause }), ...(resume && { resume }) }),
      });
      pump();
      return id;
    },
    /** For a run that has ended, and for one that needn't start any more. */
    releaseRun(id: string): void {
      const { activeRuns, runQueue: waiting } = get();
      if (activeRuns.includes(id) || waiting.some((run) => run.id === id)) {
        const left = {
          activeRuns: activeRuns.filter((active) => active !== id),
          runQueue: waiting.filter((run) => run.id !== id),
        };
        set(pruneProcessActions(get(), left));
      }
      pump();
    },
    /** What works already goes on. */
    setMaxConcurrency(limit: number): void {
      set({ maxConcurrency: Math.max(1, Math.floor(limit) || 1) });
      pump();
    },
    pauseAll(): void {
      if (get().globalPaused) return;
      set({ globalPaused: true });
      for (const own of controls()) if (own.pause && controlFlags(own).canPause) queueMicrotask(own.pause);
    },
    resumeAll(): void {
      if (!get().globalPaused) return;
      set({ globalPaused: false });
      for (const own of controls()) if (own.resume && controlFlags(own).canResume) queueMicrotask(own.resume);
      pump();
    },
  };
}
