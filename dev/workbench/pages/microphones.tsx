/** Microphones that can be pulled while they are heard, a dictation's recorder, and the disk on which its recordings are kept. */
import { useEffect, useState } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { audioInputOptions } from '@/recordings/audio/audio-input-options';
import '@/recordings/translate';
import { Select } from '@/ui/Select';
import { Notices } from '../Notices';
import { KeptRecordings } from './microphones/KeptRecordings';
import { Listening } from './microphones/Listening';
import { PretendedMicrophones } from './microphones/PretendedMicrophones';
import { Recording } from './microphones/Recording';
import './microphones/microphones.css';

/**
 * The microphone chosen in Choice goes into the settings. Listening and Recording take it from
 * there at the moment they start, so a new choice is first asked for at the next start. The
 * recordings made here appear in the list of what the host keeps.
 */
export default function MicrophonesPage() {
  return (
    <>
      <h2>Microphones</h2>
      <p>
        What is recorded is on the disk at once: with the desktop host, end this browser in the middle and listen to the
        recording afterwards.
      </p>
      <PretendedMicrophones />
      <Choice />
      <Listening />
      <Recording />
      <KeptRecordings />
      <Notices />
    </>
  );
}

function Choice() {
  const t = useT();
  const devices = useDevices();
  // The settings say null for the computer's default microphone, while the select needs a text.
  // 'default' stands in for null on the way in and is turned back into it on the way out.
  const { audioDevice, setAudioDevice } = useSettingsStore();
  return (
    <div className="buttons">
      <Select
        aria-label="Microphone"
        options={audioInputOptions(devices, t)}
        value={audioDevice ?? 'default'}
        onChange={(device) => setAudioDevice(device === 'default' ? null : device)}
      />
    </div>
  );
}

/** Asked again and again, because the microphones of the page are changed for pretended ones. */
function useDevices(): readonly MediaDeviceInfo[] {
  // Empty until the first answer, about half a second after mounting.
  const [devices, setDevices] = useState<readonly MediaDeviceInfo[]>([]);
  useEffect(() => {
    // Each reading sets a new array, so Choice is drawn again twice a second even when the devices
    // are the same.
    const read = async () => setDevices(await navigator.mediaDevices.enumerateDevices());
    const timer = setInterval(() => void read(), 500);
    return () => clearInterval(timer);
  }, []);
  return devices;
}
