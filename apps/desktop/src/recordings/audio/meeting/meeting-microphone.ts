/**
 * The microphone of a meeting. On Linux a headset must be told first that it is used for a call: it then sounds like a telephone, and
 * its microphone may come back under another id.
 */
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { isChosenInputMissing, isRealInput } from '../audio-input-options';
import { raceCaptureAbort } from '../capture-start-failure';
import { notifyChosenMicFailed, rememberChosenMicLabel, reportChosenInputFailure } from '../chosen-input';
import { isLinuxHost, resolveDefaultMicDeviceId } from '../default-microphone';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';
import { friendlyTrackLabel } from '../live-microphone';
import { MIC_FOLLOWED_NOTICE, reportCaptureProblem, showMeetingNotice } from '../meeting-notices';
import { type MicIdentity, announceMicSwitch } from '../mic-notice';
import { openMicrophone } from '../open-microphone';
import { currentVirtualSource } from './linux-system-audio';

export interface WantedMicrophone {
  /** Null for the default. */
  readonly device: string | null;
  /** As it was listed before the headset changed. */
  readonly known?: MediaDeviceInfo;
}

interface MeetingMicrophone {
  readonly stream: MediaStream;
  /** This is the default one, because the wanted one couldn't be had. */
  readonly fellBack: boolean;
}

/**
 * Opens a meeting's microphone. Throws when it has ended by then. `quiet` leaves it to the caller to tell of a failure.
 */
export async function openMeetingMicrophone(
  device: string | null,
  signal: AbortSignal,
  quiet = false,
): Promise<MeetingMicrophone> {
  try {
    if (device === null && (await isDefaultTheComputer())) {
      throw new DOMException(translateNow('audio.meeting.micMissing'), 'NotFoundError');
    }
    const opened = openMicrophone({ device: device ?? 'default', strict: isLinuxHost(), signal });
    const { stream, failure } = await raceCaptureAbort(opened, signal, (late) => stopTracks(late.stream));
    if (!hasLiveAudioTrack(stream)) {
      stopTracks(stream);
      throw new Error(translateNow('audio.meeting.micMissing'));
    }
    const fellBack = failure !== undefined;
    if (device && fellBack) {
      reportChosenInputFailure(failure);
      void notifyChosenMicFailed(device, true);
    } else {
      rememberChosenMicLabel(device, stream);
    }
    return { stream, fellBack };
  } catch (failure) {
    if (!signal.aborted && !quiet) reportError('audio.meeting.microphone', failure);
    throw failure;
  }
}

/** A computer without a microphone names its own sound as the default one, and the others must not be recorded as the person. */
async function isDefaultTheComputer(): Promise<boolean> {
  const played = currentVirtualSource()?.label;
  if (!isLinuxHost() || !played) return false;
  try {
    const device = await resolveDefaultMicDeviceId();
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.some(({ deviceId, label }) => deviceId === device && label === played);
  } catch {
    return false;
  }
}

/** `left` is the one before, where the person may want to go back to it. */
export function announceMicrophone(stream: MediaStream, left: MicIdentity | null, isCurrent: () => boolean): void {
  const name = friendlyTrackLabel(stream) || translateNow('liveMic.default');
  const message = translateNow('liveMic.switched', { name });
  reportCaptureProblem({ context: MIC_FOLLOWED_NOTICE, message }, 'info');
  void announceMicSwitch(name, left, isCurrent);
}

// Headsets on Linux

/** Gives the microphone to open. Where the chosen one is gone, that is the default one. */
export async function prepareHeadset(device: string | null, signal: AbortSignal): Promise<WantedMicrophone> {
  const prepare = getDesktopBridge()?.linuxAudio?.prepareDuplex;
  if (!isLinuxHost() || !prepare) return { device };
  const devices = device ? await listInputs(signal) : undefined;
  const known = devices?.find(({ deviceId }) => deviceId === device);
  const wanted = { device: devices && isChosenInputMissing(devices, device) ? null : device, known };
  try {
    const asked = { useDefaultMicrophone: !wanted.device, microphoneLabel: known?.label };
    const prepared = Promise.resolve(prepare(asked));
    const answer = fieldsOf(await raceCaptureAbort(prepared, signal, () => void finishHeadset()));
    if (answer['ok'] !== true) {
      throw new Error(nonEmptyTextOr(answer['error'], translateNow('audioNotice.bluetoothPrepareFailed')));
    }
    if (answer['switched'] === true) announceHandsFree();
    return (answer['duplex'] === true && (await findMicrophoneAgain(wanted, signal))) || wanted;
  } catch (failure) {
    signal.throwIfAborted();
    reportError('audio.meeting.headset', failure);
    return wanted;
  }
}

/** The headset may sound as before again. */
export async function finishHeadset(): Promise<void> {
  if (!isLinuxHost()) return;
  try {
    await getDesktopBridge()?.linuxAudio?.finishDuplex?.();
  } catch (failure) {
    reportError('audio.meeting.headset', failure);
  }
}

/** Finds a microphone by its old id, or by the one that it has now; undefined while it isn't there. */
export async function findMicrophoneAgain(
  wanted: WantedMicrophone,
  signal: AbortSignal,
): Promise<WantedMicrophone | undefined> {
  const { device, known } = wanted;
  const inputs = device && (await listInputs(signal))?.filter(isRealInput);
  if (!inputs || inputs.some(({ deviceId }) => deviceId === device)) return wanted;
  if (!known) return undefined;
  const isSame = ({ groupId, label }: MediaDeviceInfo) =>
    known.groupId ? groupId === known.groupId : label === known.label;
  const [own, another] = inputs.filter(isSame);
  return own && !another ? { device: own.deviceId, known: own } : undefined;
}

/** Undefined where they can't be told. */
async function listInputs(signal: AbortSignal): Promise<readonly MediaDeviceInfo[] | undefined> {
  try {
    return await raceCaptureAbort(navigator.mediaDevices.enumerateDevices(), signal);
  } catch (failure) {
    signal.throwIfAborted();
    reportError('audio.meeting.microphone', failure);
    return undefined;
  }
}

function announceHandsFree(): void {
  const message = translateNow('audioNotice.headsetHandsFree');
  useNotificationsStore.getState().push({ context: 'audio.meeting.headset', message }, 'info');
  showMeetingNotice({ kind: 'headset', tone: 'info', icon: 'headset_mic', message });
}
