/** The microphone of a meeting, and those that it can change to. */
import { useEffect, useState } from 'react';
import { reportError } from '@/foundation/failures/report-error';
import { type Translate, useT } from '@/foundation/i18n/use-t';
import { type AudioInputOption, audioInputOptions } from '@/recordings/audio/audio-input-options';
import { Select } from '@/ui/Select';

interface MeetingMicSelectProps {
  readonly options: readonly AudioInputOption[];
  /**
   * The id of the chosen device, or 'default'; not always among the options.
   */
  readonly value: string;
  /** What is heard now, where that is known: the default microphone has a name of its own. */
  readonly name: string;
  readonly label: string;
  readonly disabled: boolean;
  readonly onChange: (deviceId: string) => void;
}

/**
 * Draws the list with two adjustments: the chosen entry bears the name of what is really heard,
 * and a chosen device that isn't listed gets an entry of its own.
 */
export function MeetingMicSelect({ options, value, name, label, ...props }: MeetingMicSelectProps) {
  const shown = options.map((option) =>
    option.value === value && name ? { value, label: name, title: name } : option,
  );
  // Happens before the devices have been read, or when the chosen one was unplugged. Without a
  // name, the id itself is shown. The push is harmless to the caller's options, as map has made a
  // new array.
  if (!options.some((option) => option.value === value)) shown.push({ value, label: name || value });
  return (
    <Select
      {...props}
      size="xs"
      className="qv-meeting-mic"
      options={shown}
      value={value}
      aria-label={label}
      title={label}
      data-testid="meeting-mic-select"
    />
  );
}

/** The computer's microphones, named in the person's language. */
export function useAudioInputs(): readonly AudioInputOption[] {
  const t: Translate = useT();
  const [devices, setDevices] = useState<readonly MediaDeviceInfo[]>([]);
  useEffect(() => {
    // One signal serves two ends: it removes the listener at unmount, and it marks a read that is
    // still waiting as too late.
    const life = new AbortController();
    const { signal } = life;
    const read = async () => {
      try {
        const found = await navigator.mediaDevices.enumerateDevices();
        if (!signal.aborted) setDevices(found);
      } catch (failure) {
        // The list stays as it was, so a failed read doesn't empty the select.
        reportError('audio.meeting.micDevices', failure);
      }
    };
    void read();
    navigator.mediaDevices.addEventListener('devicechange', () => void read(), { signal });
    return () => life.abort();
  }, []);
  // Named at each render from the raw devices, so another language takes effect without asking the
  // browser again.
  return audioInputOptions(devices, t);
}
