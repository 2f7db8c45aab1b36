/** Both sides of a call, each on its channel, while inputs are pulled and plugged in. */
import { useEffect, useState } from 'react';
import '@/recordings/translate';
import { Radio } from '@/ui/Choice';
import { host } from '../host';
import { MeetingNotices } from '../MeetingNotices';
import { Notices } from '../Notices';
import { Call } from './call-sound/Call';
import { answerNotices, endCall } from './call-sound/call';
import { type PretendedComputer, startComputer } from './call-sound/computer';
import { Devices } from './call-sound/Devices';

const SYSTEMS = ['Windows', 'Linux'] as const;

/** The page has one set of inputs at a time. */
let earlierIsOff = Promise.resolve();

export default function CallSoundPage() {
  const [system, setSystem] = useState<(typeof SYSTEMS)[number]>('Windows');
  const [computer, setComputer] = useState<PretendedComputer>();
  useEffect(() => {
    const starting = earlierIsOff.then(() => startComputer(system === 'Linux'));
    void starting.then(setComputer);
    return () => {
      setComputer(undefined);
      earlierIsOff = starting.then(async ({ switchOff }) => {
        await endCall();
        switchOff();
      });
    };
  }, [system]);
  useEffect(answerNotices, []);
  return (
    <>
      <h2>Sound of a call</h2>
      <p>
        The microphones count aloud, and the computer plays a tone: the numbers belong on the first channel alone, the
        tone on the second.
      </p>
      <fieldset className="buttons">
        <legend>Computer</legend>
        {SYSTEMS.map((name) => (
          <Radio
            key={name}
            name="system"
            label={name}
            checked={name === system}
            disabled={!host}
            onChange={() => setSystem(name)}
          />
        ))}
      </fieldset>
      {!host && <p>Notices of the system, all outputs at once and Linux need the desktop host, which is off.</p>}
      {computer && (
        <>
          <h3>The recording</h3>
          <Call microphones={computer.microphones} />
          <h3>Inputs</h3>
          <Devices computer={computer} />
        </>
      )}
      <h3>What the person is told</h3>
      <MeetingNotices />
      <Notices />
    </>
  );
}
