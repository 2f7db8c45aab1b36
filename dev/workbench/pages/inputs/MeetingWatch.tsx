/** A meeting, what a person can do about its sound, and what its watch shows. */
import { useEffect, useState } from 'react';
import { useT } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { audioInputOptions } from '@/recordings/audio/audio-input-options';
import { type MeetingAlert, closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import {
  dismissOthersUnheard,
  noteSegmentHeard,
  retrySystemAudio,
  setMeetingMicMuted,
  snoozeNoVoice,
  testMeetingMic,
} from '@/recordings/inputs/meeting-input-health';
import { QUIET_MEETING, micDisplayName, useMeetingInputHealthStore } from '@/recordings/inputs/meeting-input-store';
import { chooseMeetingMicBack, switchMeetingMic } from '@/recordings/inputs/mic-switch';
import { Button } from '@/ui/Button';
import { Select } from '@/ui/Select';
import { StateTable } from '../../StateTable';
import { whatDiffers } from './what-differs';
import { endMeeting, pauseMeeting, resumeMeeting, startMeeting, useMeeting } from './meeting';

type Actions = Readonly<Record<string, () => unknown>>;

const OF_STATE: Readonly<Record<ReturnType<typeof useMeeting.getState>['state'], Actions>> = {
  none: { 'Begin a call': () => startMeeting('virtual'), 'Begin in a room': () => startMeeting('presencial') },
  starting: {},
  recording: { Pause: pauseMeeting, End: endMeeting },
  paused: { 'Go on': resumeMeeting, End: endMeeting },
};

const ALERT: MeetingAlert = 'diskFull';

export function MeetingWatch() {
  const { state, problem } = useMeeting();
  const { micMuted, micStream, systemStream, ...health } = useMeetingInputHealthStore();
  const t = useT();
  useEffect(() => () => void endMeeting(), []);
  const meanwhile: Actions = {
    [micMuted ? 'Unmute' : 'Mute']: () => setMeetingMicMuted(!micMuted),
    'Test the microphone': () => testMeetingMic(),
    'Try the computer’s sound again': retrySystemAudio,
    'Dismiss the missing others': dismissOthersUnheard,
    'Keep recording without a voice': snoozeNoVoice,
    'Text of the person comes': () => noteSegmentHeard(0),
    'Text of the others comes': () => noteSegmentHeard(1),
    'The disk is full': () => raiseMeetingAlert(ALERT),
    'It has room again': () => closeMeetingAlerts([ALERT]),
  };
  const shown = {
    name: micDisplayName(health, t),
    mic: micStream?.getAudioTracks()[0]?.label ?? null,
    system: systemStream?.getAudioTracks()[0]?.getSettings().deviceId ?? null,
    ...whatDiffers({ ...health, micMuted }, QUIET_MEETING),
  };
  return (
    <>
      <Buttons actions={OF_STATE[state]} />
      {problem && <p role="alert">{problem}</p>}
      {state === 'recording' && <Buttons actions={meanwhile} />}
      <MicrophoneChoice />
      <section aria-label="What the meeting shows">
        <StateTable state={shown} />
      </section>
    </>
  );
}

function Buttons({ actions }: { readonly actions: Actions }) {
  return (
    <div className="buttons">
      {Object.entries(actions).map(([name, run]) => (
        <Button key={name} variant="outline" size="sm" onClick={() => void run()}>
          {name}
        </Button>
      ))}
    </div>
  );
}

function MicrophoneChoice() {
  const t = useT();
  const chosen = useSettingsStore(({ audioDevice }) => audioDevice) ?? 'default';
  const isSwitching = useMeetingInputHealthStore(({ switching }) => switching);
  const [devices, setDevices] = useState<readonly MediaDeviceInfo[]>([]);
  useEffect(() => {
    const read = async () => setDevices(await navigator.mediaDevices.enumerateDevices());
    const timer = setInterval(() => void read(), 500);
    return () => clearInterval(timer);
  }, []);
  const options = audioInputOptions(devices, t);
  const choice = (label: string, choose: (deviceId: string) => unknown) => (
    <>
      <span>{label}</span>
      <Select aria-label={label} options={options} value={chosen} onChange={(deviceId) => void choose(deviceId)} />
    </>
  );
  return (
    <div className="buttons">
      {choice('Microphone', switchMeetingMic)}
      {choice('For this meeting only', (deviceId) =>
        chooseMeetingMicBack({ deviceId, name: '', forThisMeeting: true }),
      )}
      {isSwitching && <output>Changing…</output>}
    </div>
  );
}
