/** Records a take with the microphone that it has now, and watches whether that hears the person. */
import { reportError } from '@/foundation/failures/report-error';
import type { SharedMicLease } from '@/recordings/audio/shared-microphone';
import { startDictationInputHealth } from '@/recordings/inputs/dictation-input-health';
import { translateNow } from '@/recordings/translate';
import { type DictationTake, partAtWork, show, type TakeActions, type TakePorts } from './take';
import { recordPart } from './take-part';

/**
 * Adds a part to the take and leaves the earlier ones in place, so a take can consist of several
 * recordings.
 */
export function recordWith(
  ports: TakePorts,
  take: DictationTake,
  microphone: SharedMicLease,
  recoveryId: string,
  actions: TakeActions,
): void {
  const { stream } = microphone;
  const part = recordPart(microphone, recoveryId, {
    onStarted() {
      // A recorder may start late, when another part has taken over or the take has been stopped.
      // It must not show the take as recording again.
      if (partAtWork(take) !== part || take.stop.signal.aborted || take.end.signal.aborted) return;
      show(ports, take, { status: 'recording', isStarting: false, error: null });
      watchMicrophone(stream, actions);
    },
    onLost() {
      const message = translateNow('dictationShield.micLost');
      reportError('dictation.inputLost', new Error('The microphone stopped delivering audio.'), {
        message,
        mustSee: true,
      });
      // Stopping, and not cancelling, lets what was said so far still become text.
      actions.stop();
    },
  });
  take.parts.push(part);
  take.capture?.guard.watchVoice(stream);
}

/**
 * One watch for the whole module. It begins as an empty function, so it can be called before
 * anything is watched.
 */
let stopWatch = (): void => undefined;

/** Watches the microphone of a dictation in place of the one before. */
export function watchMicrophone(stream: MediaStream, { switchMicrophone }: TakeActions): void {
  stopWatch();
  stopWatch = startDictationInputHealth(stream, undefined, undefined, { switchTo: switchMicrophone });
}

export function stopWatchingMicrophone(): void {
  stopWatch();
  // Put back to the empty function, so that stopping twice doesn't end the same watch twice.
  stopWatch = () => undefined;
}
