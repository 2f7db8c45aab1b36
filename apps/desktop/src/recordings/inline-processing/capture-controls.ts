/** When a process can be paused, resumed or tried again from its block in a note. */
import { reportError } from '@/foundation/failures/report-error';
import { offeredControls } from '@/workspace/processes/process-actions';
import { processById } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { translateNow } from '../translate';
import { removeProcessingBlock } from './placement';
import {
  type CaptureOptions,
  clearProcessingRetryHandler,
  registeredMediaStarter,
  setProcessingCancel,
  setProcessingRetryHandler,
} from './registries';

/** The function that pauses the process now; undefined where that isn't possible. */
export const capturePause = (processId: string) => controlsNow(processId).pause;

/** The function that resumes a paused process. */
export const pausedCaptureResume = (processId: string) => controlsNow(processId).resume;

function controlsNow(processId: string) {
  const processes = useProcessesStore.getState();
  const process = processById(processes, processId);
  return process ? offeredControls(process.status, processes.processActions.get(processId)) : {};
}

/**
 * Leaves the block of a recording without speech in the note, so that the person can have it transcribed again, or dismiss it.
 * `recording` gives the file anew for each try.
 */
export function keepBlockWithoutSpeech(
  processId: string,
  recording: () => File,
  options: Partial<CaptureOptions> = {},
): void {
  const { language = 'auto', diarization = false } = options;
  const forget = () => clearProcessingRetryHandler(processId);
  setProcessingCancel(processId, forget);
  setProcessingRetryHandler(processId, (view) => {
    const start = registeredMediaStarter(view);
    if (!start) {
      const message = translateNow('transcribe.failed');
      reportError('editor.processing.noSpeechRetry', new Error('no transcriber for this editor'), { message });
      return;
    }
    const position = removeProcessingBlock(view, processId);
    if (position === null) return;
    forget();
    start(recording(), position, { language, diarization });
  });
}
