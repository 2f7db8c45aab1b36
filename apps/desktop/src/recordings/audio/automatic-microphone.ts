/** Goes back from a microphone that the app took by itself, because the chosen one was silent, as soon as that one can serve again. */
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { automaticInputFallbackFor, clearAutomaticInputFallback } from '@/foundation/settings/values/automatic-input';
import { isChosenInputMissing } from './audio-input-options';
import { resolveDefaultMicDeviceId } from './default-microphone';

/** The device to open in place of this one; null for the default. */
export async function resolveAutomaticInput(device: string | null): Promise<string | null> {
  const record = automaticRecord();
  if (!record || record.use !== device) return device;
  const goesBack =
    record.recovered || (record.wasDefault && (await hasDefaultChanged(record.insteadOf))) || (await isMissing(device));
  const { audioDevice, setAudioDevice } = useSettingsStore.getState();
  // The person may have chosen meanwhile.
  if (JSON.stringify(automaticRecord()) !== JSON.stringify(record)) return audioDevice;
  if (!goesBack) return device;
  const choice = record.wasDefault ? null : record.insteadOf;
  clearAutomaticInputFallback();
  setAudioDevice(choice);
  return choice;
}

/** The record of a microphone that the app replaced by the one in the settings. */
export function automaticRecord() {
  return automaticInputFallbackFor(useSettingsStore.getState().audioDevice);
}

async function hasDefaultChanged(insteadOf: string): Promise<boolean> {
  const now = await resolveDefaultMicDeviceId().catch(() => null);
  return now !== null && now !== insteadOf;
}

async function isMissing(device: string): Promise<boolean> {
  try {
    return isChosenInputMissing(await navigator.mediaDevices.enumerateDevices(), device);
  } catch {
    return false;
  }
}
