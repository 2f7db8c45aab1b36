/** Changes the microphone of a meeting that runs. One change at a time, and the last one counts: it ends those that still open theirs. */
import { abortError } from '@quenvarlis/api-client';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { isRealInput } from '@/recordings/audio/audio-input-options';
import { raceCaptureAbort } from '@/recordings/audio/capture-start-failure';
import { stopTracks } from '@/recordings/audio/input-only-audio';
import { chooseMeetingMicrophone, isMeetingCaptureRunning } from '@/recordings/audio/meeting/meeting-audio';
import { type MicToGoBackTo, setMicRecoveryHandler } from '@/recordings/audio/mic-notice';
import { openMicrophone } from '@/recordings/audio/open-microphone';
import { translateNow } from '@/recordings/translate';
import { installedMeetingCapture, micDisplayName, useMeetingInputHealthStore } from './meeting-input-store';
import { currentMicChoice } from './mic-choice';
import { meetingMicHold, setMeetingMicHold } from './mic-hold';

const CONTEXT = 'audio.meeting.micSwitch';
const show = useMeetingInputHealthStore.setState;

/**
 * The end of the queue. Each change is chained to the one before it, so two never work on the
 * capture at once.
 */
let last: Promise<void> = Promise.resolve();
let latest = new AbortController();

/** A device's id, or "default". What fails is told, and the microphone from before goes on. */
export function switchMeetingMic(deviceId: string): Promise<void> {
  // An opening that still waits ends here, so the new change needn't sit behind a microphone that
  // doesn't answer. Changes that haven't begun find their own signal aborted and do nothing.
  latest.abort(abortError());
  latest = new AbortController();
  const { signal } = latest;
  show({ switching: true, switchError: false, check: 'idle' });
  last = last.then(async () => {
    if (signal.aborted) return;
    const hasFailed = !(await change(deviceId === 'default' ? null : deviceId, signal));
    // A change that was overtaken leaves the flags alone: the later call has set `switching` again
    // and clears it itself.
    if (!signal.aborted) show({ switching: false, switchError: hasFailed });
  });
  return last;
}

async function change(device: string | null, signal: AbortSignal): Promise<boolean> {
  // Read before anything changes, since a failure has to name the microphone that goes on.
  const name = currentName();
  const before = currentMicChoice();
  const choose = () => {
    // Stored only after the device has opened, and not over a choice that somebody else has made
    // in the meantime.
    if (before.isOurs()) useSettingsStore.getState().setAudioDevice(device);
  };
  const { restart, isCapturing } = installedMeetingCapture();
  try {
    if (isMeetingCaptureRunning()) {
      await chooseMeetingMicrophone(device ?? 'default', signal);
      choose();
    } else if (restart) {
      // The capture would end before it could fail.
      const opened = openMicrophone({ device, strict: true, signal });
      // A trial: the tracks are stopped at once, so it holds no device when the restart comes.
      stopTracks((await raceCaptureAbort(opened, signal, ({ stream }) => stopTracks(stream))).stream);
      choose();
      await restart();
    } else {
      throw new Error('MEETING_MIC_SWAP_UNAVAILABLE');
    }
    if (before.isOurs()) setMeetingMicHold(null);
    return true;
  } catch (failure) {
    // Comes before the look at the signal, so that a change that was overtaken puts its choice
    // back as well, but without a message.
    before.putBack();
    if (signal.aborted) return false;
    const message = isCapturing()
      ? translateNow('editor.meeting.micSwitchFallback', { name })
      : translateNow('editor.meeting.micSwitchFailedPaused');
    reportError(CONTEXT, new Error('MEETING_MIC_SWITCH_FAILED', { cause: failure }), { message });
    return false;
  }
}

const currentName = () => micDisplayName(useMeetingInputHealthStore.getState(), translateNow);

/** For who presses "Back to …": the microphone may be gone since. */
export async function chooseMeetingMicBack({ deviceId, forThisMeeting }: MicToGoBackTo): Promise<void> {
  // Both this and the hold are read before the switch, because a switch that succeeds clears the
  // hold.
  const before = currentMicChoice();
  // One that is held already stands for the choice from before it.
  const held = meetingMicHold();
  if (deviceId !== 'default' && (await isGone(deviceId))) {
    show({ switchError: true });
    const message = translateNow('editor.meeting.micSwitchFallback', { name: currentName() });
    return reportError(CONTEXT, new Error('MEETING_MIC_BACK_GONE'), { message });
  }
  await switchMeetingMic(deviceId);
  // The switch resolves after a failure, too, so the stored setting tells whether it worked.
  const isChosen = before.isOurs() && useSettingsStore.getState().audioDevice === deviceId;
  if (!forThisMeeting || !isChosen || deviceId === 'default') return;
  // With the default stored, Headset and then Desk for one meeting: the first hold is Headset with
  // null before it. The second finds Headset held and chosen, and becomes Desk, still with null
  // before it.
  setMeetingMicHold(
    held?.device === before.device
      ? { ...held, device: deviceId }
      : { device: deviceId, before: before.device, beforeName: before.label },
  );
}

async function isGone(deviceId: string): Promise<boolean> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  const inputs = devices.filter(isRealInput);
  // An empty list, also from a failed query, proves nothing, so the device then counts as present.
  return inputs.length > 0 && !inputs.some((input) => input.deviceId === deviceId);
}

setMicRecoveryHandler(chooseMeetingMicBack);
