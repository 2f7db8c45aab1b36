/** Work in the background that only counts. */
import type { ProcessType } from '@/domain/processes/process-record';
import { abortableDelay } from '@/foundation/failures/abort';
import { registerProcess } from '@/workspace/processes/register-process';

interface PretendedWork {
  readonly type: ProcessType;
  readonly title: string;
  readonly stageLabelKey: string;
  /** The id of the note that it belongs to. */
  readonly documentId?: string;
  /** What the first attempt fails with, after a second. */
  readonly firstFailure?: Error;
}

const STEPS = 100;
const STEP_MS = 200;
const STEPS_TO_FAILURE = 5;

/** `deliver` is called right before the work counts as done. Gives the id of the process. */
export function startWork({ firstFailure, ...process }: PretendedWork, deliver = () => {}): string {
  let isPaused = false;
  let attempts = 0;
  const work = registerProcess({
    ...process,
    total: STEPS,
    actions: { pause: () => void (isPaused = true), resume: () => void (isPaused = false) },
    async run({ signal, progress }) {
      attempts += 1;
      let done = 0;
      while (done < STEPS) {
        await abortableDelay(signal, STEP_MS);
        if (isPaused) continue;
        done += 1;
        progress(done);
        if (firstFailure && attempts === 1 && done === STEPS_TO_FAILURE) throw firstFailure;
      }
      deliver();
    },
  });
  return work.id;
}
