/** The microphone that the settings name, for those who change it and may have to take that back. */
import { followAccount } from '@/foundation/account/account-action';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { automaticInputFallbackFor, saveAutomaticInputFallback } from '@/foundation/settings/values/automatic-input';

export interface MicChoice {
  readonly device: string | null;
  readonly label: string | null;
  /** False when another account has come since: its settings are none of ours. */
  readonly isOurs: () => boolean;
  /** Also what the app knew of a microphone that it had left by itself. */
  readonly putBack: () => void;
}

export function currentMicChoice(): MicChoice {
  const { audioDevice: device, audioDeviceLabel: label } = useSettingsStore.getState();
  const record = automaticInputFallbackFor(device);
  const isOurs = followAccount();
  const putBack = () => {
    const { audioDevice, setAudioDevice } = useSettingsStore.getState();
    if (!isOurs() || audioDevice === device) return;
    setAudioDevice(device, label);
    if (record) saveAutomaticInputFallback(record);
  };
  return { device, label, isOurs, putBack };
}
