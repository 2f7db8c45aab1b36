/** Goes on with another microphone. What was said into the one before stays a part of the take, and becomes text with the rest. */
import { throwIfAborted } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { acquireSharedMicrophone, type SharedMicLease } from '@/recordings/audio/shared-microphone';
import { currentMicChoice } from '@/recordings/inputs/mic-choice';
import { discardRecoveryStream } from '../recovery-stream';
import { recordWith, stopWatchingMicrophone } from './record-with';
import { beginRecovery } from './start';
import { type DictationTake, partAtWork, type TakeActions, type TakePorts } from './take';

/** A device's id, or "default". Of several changes, each waits for the one before. */
export async function switchTakeMicrophone(ports: TakePorts, deviceId: string, actions: TakeActions): Promise<void> {
  const take = ports.shelf.current;
  if (!take || ports.get().status !== 'recording') return;
  const device = deviceId === 'default' ? null : deviceId;
  const before = take.switching ?? Promise.resolve();
  const own = before.then(() => change(ports, take, device, actions));
  take.switching = own;
  await own;
  if (take.switching === own) take.switching = undefined;
}

async function change(
  ports: TakePorts,
  take: DictationTake,
  device: string | null,
  actions: TakeActions,
): Promise<void> {
  const signal = AbortSignal.any([take.end.signal, take.stop.signal]);
  if (signal.aborted) return;
  const before = currentMicChoice();
  useSettingsStore.getState().setAudioDevice(device);
  stopWatchingMicrophone();
  // It was listening to the other microphone. The recordings hold all of it.
  take.live?.stop();
  take.live = undefined;
  await partAtWork(take)?.end();
  let microphone: SharedMicLease | undefined;
  const recoveryId = `${take.recoveryId}-p${take.parts.length + 1}`;
  try {
    throwIfAborted(signal);
    microphone = await acquireSharedMicrophone(device, false, signal).catch((failure: unknown) => {
      throwIfAborted(signal);
      reportError('dictation.switchMicrophone', failure);
      before.putBack();
      return acquireSharedMicrophone(before.device, false, signal);
    });
    await beginRecovery(take, recoveryId);
    await take.capture?.assertCanRecord();
    throwIfAborted(signal);
    recordWith(ports, take, microphone, recoveryId, actions);
  } catch (failure) {
    microphone?.release();
    discardRecoveryStream(recoveryId);
    if (signal.aborted) return;
    reportError('dictation.switchMicrophone', failure);
    // What was said until now becomes text.
    actions.stop();
  }
}
