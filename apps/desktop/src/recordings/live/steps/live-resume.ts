/**
 * Pauses a recording that nothing can come of for now, and goes on by itself:
 *
 *   recording
 *     │ the computer sleeps, or nothing is left to record
 *   paused ── it slept for long, another device records, or the person presses something ──> paused for good
 *     │ it wakes, or there is a microphone
 *   trying ── fails ──> trying again, after a while
 *     │
 *   recording
 *
 * What comes while the recording still starts is done once it records.
 */
import { inputBackoffDelay } from '@/domain/backoff';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { reportMeetingPaused } from '@/recordings/audio/meeting-notices';
import { closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import { translateNow } from '@/recordings/translate';
import type { AutoPauses, LiveMachine, PauseReason } from './live-machine';
import { isRecording } from '../live-state';

const LONG_SLEEP_MS = 600_000;

/** True also where nobody can tell. */
export async function hasAudioInput(): Promise<boolean> {
  try {
    return (await navigator.mediaDevices.enumerateDevices()).some(({ kind }) => kind === 'audioinput');
  } catch (failure) {
    logErrorOnly('live.listInputs', failure);
    return true;
  }
}

export function createAutoPauses(machine: () => LiveMachine): AutoPauses {
  let reason: PauseReason | undefined;
  /** It came while the recording started. */
  let waiting: PauseReason | undefined;
  /** How long the computer slept, where that was too long. */
  let slept: number | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const forget = () => {
    clearTimeout(timer);
    reason = undefined;
    waiting = undefined;
    slept = undefined;
    if (machine().get().autoResuming) machine().set({ autoResuming: false });
  };

  const stayPaused = (message: string) => {
    forget();
    reportMeetingPaused(message);
  };
  const tellSlept = (sleptMs: number) => {
    stayPaused(translateNow('meetingPaused.slept', { minutes: Math.round(sleptMs / 60_000) }));
    closeMeetingAlerts(['suspended']);
    raiseMeetingAlert('slept');
  };

  const tryAfter = (tries: number) => {
    clearTimeout(timer);
    timer = setTimeout(() => void goOn(tries), inputBackoffDelay(tries + 1));
  };
  const goOn = async (tries: number) => {
    const { closing, get, resume } = machine();
    if (!reason) return;
    if (closing) return tryAfter(tries);
    if (get().status !== 'paused') return forget();
    if (reason === 'power' || (await hasAudioInput())) await resume();
    if (reason && get().status === 'paused') tryAfter(tries + 1);
  };

  const pauseFor = async (next: PauseReason, sleptMs?: number) => {
    const { get, set, close } = machine();
    const { status, stopping } = get();
    if (status === 'starting') {
      waiting = next;
      return;
    }
    if (!isRecording({ status }) || stopping) return;
    raiseMeetingAlert(next === 'power' ? 'suspended' : 'inputPaused');
    reason = next;
    slept = sleptMs;
    set({ autoResuming: true });
    await close('pause');
    if (!reason) return;
    if (get().status !== 'paused') return forget();
    if (slept !== undefined) tellSlept(slept);
    else if (next === 'input') tryAfter(0);
  };

  return {
    pauseFor,
    wake(sleptMs) {
      const { get, closing } = machine();
      const isLong = sleptMs !== undefined && sleptMs > LONG_SLEEP_MS;
      if (get().status === 'starting') {
        if (isLong) waiting = 'power';
        else if (waiting === 'power') waiting = undefined;
        slept = isLong ? sleptMs : undefined;
      } else if (isLong && closing) slept = sleptMs;
      else if (isLong && reason) tellSlept(sleptMs);
      else if (reason === 'power') tryAfter(0);
    },
    noteOpen() {
      const [next, sleptMs] = [waiting, slept];
      forget();
      if (next) void pauseFor(next, sleptMs);
    },
    forget,
    stayPaused,
  };
}
