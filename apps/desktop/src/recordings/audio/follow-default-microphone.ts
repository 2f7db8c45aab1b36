/**
 * Follows the system's default microphone while somebody speaks into it: a headset that joins takes over after a second. It looks
 * only when devices have changed, and a microphone that the person chose is never left.
 */
import { logErrorOnly } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { findDefaultMicDevice, stripDeviceRolePrefix } from './audio-input-options';
import { automaticRecord } from './automatic-microphone';
import { isLinuxHost } from './default-microphone';
import { hasLiveAudioTrack, stopTracks } from './input-only-audio';

interface FollowedCapture {
  readonly signal: AbortSignal;
  /** "later" while the capture is busy with its microphone. */
  readonly ready: () => boolean | 'later';
  readonly input: () => MediaStream | null | undefined;
  /** Opens the default microphone. */
  readonly open: () => Promise<MediaStream>;
  /** Puts it in the place of the input, which it ends; false when it couldn't, and then it has stopped the new one. */
  readonly swap: (stream: MediaStream) => boolean;
}

export interface FollowedDefault {
  /** To be called at every change of the computer's devices. */
  readonly devicesChanged: () => void;
  readonly stop: () => void;
}

/** Several devices change at once when a headset joins. */
const CHECK_MS = 1000;
const RETRY_MS = [1000, 2000, 4000];
const PAUSE_MS = 30_000;

export function followDefaultMicrophone(capture: FollowedCapture): FollowedDefault {
  const { signal, ready, input } = capture;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isChecking = false;
  let failures = 0;
  let lastFailure = -Infinity;

  const arm = (ms: number) => {
    clearTimeout(timer);
    timer = signal.aborted ? undefined : setTimeout(() => void check(), ms);
  };
  const stop = () => clearTimeout(timer);
  signal.addEventListener('abort', stop, { once: true });

  const fail = (failure: unknown) => {
    if (signal.aborted) return;
    logErrorOnly('audio.meeting.followDefault', failure);
    lastFailure = Date.now();
    const wait = RETRY_MS[failures];
    failures += 1;
    if (wait !== undefined) arm(wait);
  };

  const check = async () => {
    timer = undefined;
    const state = !signal.aborted && ready();
    if (!state) return;
    if (state === 'later' || isChecking) return arm(CHECK_MS);
    if (!isDefaultWanted() || !hasLiveAudioTrack(input())) return;
    const pause = failures > RETRY_MS.length ? lastFailure + PAUSE_MS - Date.now() : 0;
    if (pause > 0) return arm(pause);
    isChecking = true;
    try {
      if (await follow(capture, () => arm(CHECK_MS))) failures = 0;
    } catch (failure) {
      fail(failure);
    } finally {
      isChecking = false;
    }
  };

  return {
    devicesChanged() {
      const isLongAgo = Date.now() - lastFailure >= PAUSE_MS;
      if (isLongAgo) failures = 0;
      // A retry that is due comes at its time.
      if (isLongAgo || timer === undefined) arm(CHECK_MS);
    },
    stop,
  };
}

/** True when another microphone took over. A microphone that is dead on arrival is thrown as a failure. */
async function follow({ ready, input, open, swap, signal }: FollowedCapture, later: () => void): Promise<boolean> {
  const before = input();
  const record = automaticRecord();
  const { audioDevice } = useSettingsStore.getState();
  if (!before || !(await hasLeftDefault(before, record?.insteadOf))) return false;
  const stream = await open();
  const state = !signal.aborted && ready();
  const isSame = input() === before && useSettingsStore.getState().audioDevice === audioDevice;
  if (state !== true || !isSame || !hasLiveAudioTrack(stream)) {
    stopTracks(stream);
    if (state === 'later') later();
    else if (state && isSame) throw new Error('MIC_ENDED');
    return false;
  }
  if (!swap(stream)) return false;
  // From now on the default itself is followed.
  if (record) useSettingsStore.getState().setAudioDevice(null);
  return true;
}

/** The person chose no microphone, or the app left the default one by itself. */
function isDefaultWanted(): boolean {
  return !useSettingsStore.getState().audioDevice || automaticRecord()?.wasDefault === true;
}

/** `silent` is the microphone that the app left: as long as it is still the default one, there is nothing to go back to. */
async function hasLeftDefault(stream: MediaStream, silent: string | undefined): Promise<boolean> {
  const [track] = stream.getAudioTracks();
  if (isLinuxHost() || !track || !stripDeviceRolePrefix(track.label)) return false;
  const devices = await navigator.mediaDevices.enumerateDevices();
  const label = devices.find(({ kind, deviceId }) => kind === 'audioinput' && deviceId === 'default')?.label ?? '';
  if (!label.includes(' - ') || label === track.label || label.endsWith(` - ${track.label}`)) return false;
  const real = findDefaultMicDevice(devices)?.deviceId;
  if (silent !== undefined && real === silent) return false;
  const { deviceId } = track.getSettings();
  return !real || !deviceId || deviceId === 'default' || deviceId !== real;
}
