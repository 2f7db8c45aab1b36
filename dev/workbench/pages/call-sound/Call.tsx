/** The capture with both of its channels, and what a person can do meanwhile. */
import { useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import {
  adoptStandbySystemStream,
  chooseMeetingMicrophone,
  isMicMuted,
  openStandbySystemStream,
  setMicMuted,
} from '@/recordings/audio/meeting/meeting-audio';
import { Button } from '@/ui/Button';
import type { PretendedMicrophones } from '../../../testing/recording/microphones';
import { Channels } from './Channels';
import { endCall, startCall, useCall } from './call';

export function Call({ microphones }: { readonly microphones: PretendedMicrophones }) {
  const { state, stream, told } = useCall();
  const [answer, setAnswer] = useState('');
  const say = async (about: string, act: () => unknown) => {
    try {
      setAnswer(`${about}: ${(await act()) === false ? 'no' : 'done'}`);
    } catch (failure) {
      setAnswer(`${about}: ${personFacingMessage(failure)}`);
    }
  };
  const change: Readonly<Record<string, () => unknown>> = {
    [isMicMuted() ? 'Unmute' : 'Mute']: () => setMicMuted(!isMicMuted()),
    'Hear all outputs': () => openStandbySystemStream('devices'),
    'Record all outputs': adoptStandbySystemStream,
    ...Object.fromEntries(
      microphones
        .all()
        .filter(({ isThere }) => isThere())
        .map(({ id, name }) => [`Speak into ${name}`, () => chooseMeetingMicrophone(id)]),
    ),
  };
  return (
    <>
      <div className="buttons">
        <Button size="sm" onClick={() => void (state === 'closed' ? startCall() : endCall())}>
          {state === 'closed' ? 'Record the call' : 'Stop'}
        </Button>
        {state === 'open' &&
          Object.entries(change).map(([name, act]) => (
            <Button key={name} variant="outline" size="sm" onClick={() => void say(name, act)}>
              {name}
            </Button>
          ))}
        <output>{answer}</output>
      </div>
      {stream && <Channels stream={stream} />}
      <ol aria-label="What the capture was told">
        {told.map((line, index) => (
          <li key={index}>{line}</li>
        ))}
      </ol>
    </>
  );
}
