/** A reading as the dock and the list of work show it. */
import { registerProcess } from '@/workspace/processes/register-process';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import type { Control } from '@/workspace/processes/process-actions';
import { readAloudProgressLabel, readingProgress } from './speech/progress';
import type { ReadAloudState } from './speech/speech-state';

export interface ReadingProcess {
  /** `isWaiting`: until the person tries again, which is what Resume does then. */
  readonly show: (reading: ReadAloudState, isWaiting: boolean) => void;
  readonly end: (outcome: NonNullable<ReadAloudState['outcome']>) => void;
}

/**
 * Applies only while stage, percent and chunk are unchanged. The sublabel counts seconds that are
 * not part of that comparison, so it is refreshed at most about every 750 ms between larger
 * changes.
 */
const SAME_SHOWN_MS = 750;
const LONGEST_TITLE = 80;

export function readingProcess(
  title: string,
  actions: { readonly pause: Control; readonly resume: Control; readonly stop: Control },
): ReadingProcess {
  const process = registerProcess({
    type: 'tts_read',
    title: title.slice(0, LONGEST_TITLE),
    stageLabelKey: 'processes.stageTtsLoading',
    total: 100,
    actions,
  });
  let shown = '';
  let shownAt = 0;
  return {
    show(reading, isWaiting) {
      const stage = stageOf(reading, isWaiting);
      const status = isWaiting || reading.status === 'paused' ? 'paused' : 'running';
      const percent = Math.round(readingProgress(reading).fraction * 100);
      // For example `processes.stageTts|40|2`: the third chunk is being heard at 40 percent.
      const state = [stage, percent, reading.currentIdx].join('|');
      if (state === shown && Date.now() - shownAt < SAME_SHOWN_MS) return;
      const { setStatus, updateDock } = useProcessesStore.getState();
      // The bar is needed because `processes.stageTts` is also the beginning of
      // `processes.stageTtsLoading`. Without it, going from loading to playing would look like the
      // same stage and the label would stay. `shown` starts empty, so the first call passes too.
      if (!shown.startsWith(`${stage}|`)) setStatus(process.id, status, stage);
      shown = state;
      shownAt = Date.now();
      const sublabel = readAloudProgressLabel(reading);
      updateDock(process.id, { status, sublabel, done: percent, error: reading.failure?.message ?? null });
    },
    end(outcome) {
      if (outcome === 'completed') process.complete('processes.stageDone');
      else if (outcome === 'canceled') process.cancel('processes.stageTtsStopped');
      else process.fail(outcome.error, 'processes.stageFailed');
    },
  };
}

/**
 * Order matters: waiting wins over paused, so a reading that failed tells why it is silent. A
 * starved reading still has the status `playing`, yet counts as loading because nothing is heard.
 */
function stageOf({ status, isStarved }: ReadAloudState, isWaiting: boolean): string {
  if (isWaiting) return 'processes.stageTtsWaiting';
  if (status === 'paused') return 'processes.stageTtsPaused';
  return status === 'playing' && !isStarved ? 'processes.stageTts' : 'processes.stageTtsLoading';
}
