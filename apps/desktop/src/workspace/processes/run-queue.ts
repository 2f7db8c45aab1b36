/**
 * Lets only so many long runs work at once; the others wait in the order in which they came. The queue starts a run and never
 * watches it: whoever does the work calls `releaseRun` at its end.
 */
import { type ProcessesPorts, type QueuedRun, timedId } from './processes-state';

type NewRun = Omit<QueuedRun, 'id' | 'enqueuedAt'> & { readonly id?: string };

export function runQueue({ get, set }: ProcessesPorts) {
  /** By the ids of the runs that have started. */
  const controls = new Map<string, Pick<QueuedRun, 'pause' | 'resume'>>();

  /** Starts as many of the waiting runs as there is room for. */
  const pump = (): void => {
    const { globalPaused, activeRuns, runQueue: waiting, maxConcurrency } = get();
    const room = globalPaused ? 0 : Math.max(0, maxConcurrency - activeRuns.length);
    const starting = waiting.slice(0, room);
    if (starting.length === 0) return;
    set({ runQueue: waiting.slice(room), activeRuns: [...activeRuns, ...starting.map(({ id }) => id)] });
    for (const { id, run, pause, resume } of starting) {
      if (pause || resume) controls.set(id, { pause, resume });
      // No feature's code runs in the middle of an action of the store.
      queueMicrotask(run);
    }
  };

  return {
    /** Gives the id with which the run is released. */
    enqueueRun({ id = timedId('run'), ...run }: NewRun): string {
      set({ runQueue: [...get().runQueue, { ...run, id, enqueuedAt: Date.now() }] });
      pump();
      return id;
    },
    /** For a run that has ended, and for one that needn't start any more. */
    releaseRun(id: string): void {
      controls.delete(id);
      const { activeRuns, runQueue: waiting } = get();
      if (activeRuns.includes(id) || waiting.some((run) => run.id === id)) {
        set({
          activeRuns: activeRuns.filter((active) => active !== id),
          runQueue: waiting.filter((run) => run.id !== id),
        });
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
      for (const { pause } of controls.values()) if (pause) queueMicrotask(pause);
    },
    resumeAll(): void {
      if (!get().globalPaused) return;
      set({ globalPaused: false });
      for (const { resume } of controls.values()) if (resume) queueMicrotask(resume);
      pump();
    },
    /** For a change of account: what works goes on, and nothing here steers it any more. */
    forgetRunControls: () => controls.clear(),
  };
}
