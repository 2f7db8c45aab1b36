/** How dictated text is wanted, and what goes wrong with the next dictations. */
import { useEffect, useState } from 'react';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { isRealtimeCapabilityAvailable } from '@/recordings/live/stream-choice';
import { useDictationStore } from '@/recordings/dictation/take/dictation-store';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { Select } from '@/ui/Select';
import type { Fault } from '../../../cloud/faults';

const FAULTS: Readonly<Record<string, Omit<Fault, 'call'>>> = {
  'is busy four times': { status: 503, times: 4 },
  'is busy for long': { status: 503, times: 6 },
  'loses six answers': { cutAfterBytes: 0, times: 6 },
  'finds it too long': { status: 413, body: { error: { code: 'DICTATION_LIMIT' } } },
};

export function DictationChoices() {
  const settings = useSettingsStore();
  return (
    <>
      <div className="buttons">
        <Microphones />
        <Select
          aria-label="Output"
          value={settings.dictationOutputLanguage === null ? 'original' : settings.dictationOutputMode}
          options={[
            { value: 'original', label: 'As it is said' },
            { value: 'translated', label: 'In Spanish' },
            { value: 'bilingual', label: 'Both' },
          ]}
          onChange={(mode) => {
            settings.setDictationOutputLanguage(mode === 'original' ? null : 'es');
            useSettingsStore.setState({ dictationOutputMode: mode === 'bilingual' ? mode : 'translated' });
          }}
        />
        <Checkbox
          label="Words while they are spoken"
          checked={settings.premiumRealtimeEnabled}
          disabled={!isRealtimeCapabilityAvailable()}
          onChange={settings.setPremiumRealtimeEnabled}
        />
      </div>
      <div className="buttons" role="group" aria-label="The service">
        The service
        {Object.entries(FAULTS).map(([name, fault]) => (
          <Button key={name} variant="outline" size="sm" onClick={() => void order('/v1/dictate', fault)}>
            {name}
          </Button>
        ))}
        <Button variant="outline" size="sm" onClick={() => void order('/v1/translate', { status: 500 })}>
          can’t translate
        </Button>
      </div>
    </>
  );
}

async function order(call: string, fault: Omit<Fault, 'call'>): Promise<void> {
  const body = JSON.stringify({ call, ...fault });
  await fetch(`${backendDeploymentUrl()}/control/faults`, { method: 'POST', body });
}

/** While somebody dictates, the take goes on with the chosen one. */
function Microphones() {
  const { audioDevice, setAudioDevice } = useSettingsStore();
  const { status, switchMicrophone } = useDictationStore();
  const [devices, setDevices] = useState<readonly MediaDeviceInfo[]>([]);
  useEffect(() => {
    const read = async () => setDevices(await navigator.mediaDevices.enumerateDevices());
    // Asked again and again, because the microphones of the page are changed for pretended ones.
    const timer = setInterval(() => void read(), 500);
    return () => clearInterval(timer);
  }, []);
  const inputs = devices.filter(({ kind, deviceId }) => kind === 'audioinput' && deviceId !== 'default');
  const choose = (device: string) => {
    if (status === 'recording') void switchMicrophone(device);
    else setAudioDevice(device === 'default' ? null : device);
  };
  return (
    <Select
      aria-label="Microphone"
      value={audioDevice ?? 'default'}
      options={[
        { value: 'default', label: 'Default microphone' },
        ...inputs.map(({ deviceId, label }) => ({ value: deviceId, label: label || deviceId })),
      ]}
      onChange={choose}
    />
  );
}
