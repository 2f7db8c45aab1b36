/*
 * Switches a set of pretended microphones on and off and offers buttons for what can happen to
 * each of them. The set is held outside the component, whose own state is just whether it is on.
 * Turning it on builds three microphones, and the rows are drawn from what the set then lists.
 */
import { useState } from 'react';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { type PretendedMicrophone, pretendMicrophones } from '../../../testing/recording/microphones';

/**
 * Outlives the component, so coming back to the page finds the same microphones, and isOn starts
 * from whether they exist.
 */
let microphones: ReturnType<typeof pretendMicrophones> | undefined;

/** What can happen to each microphone. */
const EVENTS: Readonly<Record<string, (microphone: PretendedMicrophone) => void>> = {
  Pull: ({ pull }) => pull(),
  'Plug in': ({ plugIn }) => plugIn(),
  'Make the default': ({ makeDefault }) => makeDefault(),
  'Used elsewhere': ({ setBusy }) => setBusy(true),
  Free: ({ setBusy }) => setBusy(false),
  Mute: ({ setSilent }) => setSilent(true),
  Unmute: ({ setSilent }) => setSilent(false),
};

export function PretendedMicrophones() {
  const [isOn, setIsOn] = useState(microphones !== undefined);
  const turn = (on: boolean) => {
    // The earlier set goes before another is made, so two never stand at once. When turning off,
    // the three additions below do nothing.
    microphones?.remove();
    microphones = on ? pretendMicrophones() : undefined;
    microphones?.add('Desk', { speech: true });
    microphones?.add('Headset', { speech: true });
    microphones?.add('alsa_input.usb-Studio_Mic-00.analog-stereo', { decibels: -36 });
    // React doesn't see changes to the variable, so this is what draws the rows anew.
    setIsOn(on);
  };
  return (
    <>
      <Checkbox label="Pretended microphones" checked={isOn} onChange={turn} />
      {microphones?.all().map((microphone) => (
        <div key={microphone.id} className="buttons" role="group" aria-label={microphone.name}>
          <span>{microphone.name}</span>
          {Object.entries(EVENTS).map(([name, run]) => (
            <Button key={name} variant="outline" size="sm" onClick={() => run(microphone)}>
              {name}
            </Button>
          ))}
        </div>
      ))}
    </>
  );
}
