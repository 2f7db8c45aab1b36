/** Work in the background that only counts: it waits in the queue, moves on for a while, and can be paused, resumed and cancelled. */
import type { ProcessType } from '@/domain/processes/process-record';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { registerProcess } from '@/workspace/processes/register-process';

interface Work {
  readonly type: ProcessType;
  readonly title: string;
  readonly stageLabelKey: string;
  /** The id of the note that it belongs to. */
  readonly documentId?: string;
}

interface StartedWork {
  readonly id: string;
  readonly pause: () => void;
  readonly resume: () => void;
  readonly cancel: () => void;
}

const STEPS = 100;
const STEP_MS = 200;

const store = useProcessesStore.getState;

/** `deliver` is called right before the work counts as done. */
export function startWork(work: Work, deliver = () => {}): StartedWork {
  let done = 0;
  let timer: ReturnType<typeof setInterval> | undefined;

  const job = registerProcess({ ...work, total: STEPS, actions: { cancel } });
  store().updateDock(job.id, { status: 'starting' });
  const run = store().enqueueRun({ kind: work.type, label: work.title, run: resume, pause, resume });
  return { id: job.id, pause, resume, cancel };

  function resume() {
    clearInterval(timer);
    timer = setInterval(step, STEP_MS);
    store().updateDock(job.id, { status: 'running' });
    job.setActions({ pause, cancel });
  }
  function pause() {
    clearInterval(timer);
    store().updateDock(job.id, { status: 'paused' });
    job.setActions({ resume, cancel });
  }
  function cancel() {
    end();
    job.cancel();
  }
  function step() {
    done += 1;
    if (done < STEPS) return job.progress(done);
    end();
    deliver();
    job.complete();
  }
  function end() {
    clearInterval(timer);
    store().releaseRun(run);
  }
}
