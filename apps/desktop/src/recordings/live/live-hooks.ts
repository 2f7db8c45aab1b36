/** What a meeting adds to the recording under it. */
import { reportError } from '@/foundation/failures/report-error';

type Hook = () => unknown;

let onClose: Hook = () => undefined;
let stopByGuard: Hook | undefined;

/** Called whenever the recording pauses or ends: as that begins, and once its last text is there. */
export function setLiveCloseHook(hook: Hook): void {
  onClose = hook;
}

export function runLiveCloseHook(): void {
  try {
    onClose();
  } catch (failure) {
    reportError('live.closeHook', failure);
  }
}

/** For who answers the question whether somebody is still there with "Stop and save". */
export function setLiveGuardStopHook(hook: Hook): void {
  stopByGuard = hook;
}

export function liveGuardStop(stop: Hook): void {
  (stopByGuard ?? stop)();
}
