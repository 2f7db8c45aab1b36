/** Whether the microphone and the computer's sound are heard: in a meeting and in a dictation, with inputs that fail as real ones do. */
import { useEffect, useState } from 'react';
import '@/recordings/translate';
import { setMicRecoveryHandler } from '@/recordings/audio/mic-notice';
import { chooseMeetingMicBack } from '@/recordings/inputs/mic-switch';
import { Checkbox, Radio } from '@/ui/Choice';
import { MeetingNotices } from '../MeetingNotices';
import { Notices } from '../Notices';
import { type PretendedComputer, startComputer } from './call-sound/computer';
import { Devices } from './call-sound/Devices';
import { runClock } from './inputs/clock';
import { DictationWatch } from './inputs/DictationWatch';
import { MeetingWatch } from './inputs/MeetingWatch';
import { endMeeting } from './inputs/meeting';
import { Sounds } from './inputs/Sounds';

/** The page has one set of inputs at a time. */
let earlierIsOff = Promise.resolve();

export default function InputsPage() {
  const [computer, setComputer] = useState<PretendedComputer>();
  useEffect(() => {
    const starting = earlierIsOff.then(() => startComputer(false));
    void starting.then(setComputer);
    setMicRecoveryHandler(chooseMeetingMicBack);
    return () => {
      setComputer(undefined);
      earlierIsOff = starting.then(async ({ switchOff }) => {
        await endMeeting();
        switchOff();
      });
    };
  }, []);
  return (
    <>
      <h2>Inputs</h2>
      <Clock />
      <h3>What the person is told</h3>
      <MeetingNotices />
      <Notices />
      {computer && (
        <>
          <h3>A meeting</h3>
          <MeetingWatch />
          <h3>A dictation</h3>
          <DictationWatch />
          <h3>The computer</h3>
          <Sounds microphones={computer.microphones} />
          <Devices computer={computer} />
        </>
      )}
    </>
  );
}

const SPEEDS = { 'as it is': 1, 'ten times as fast': 10, 'a minute in a second': 60 };

function Clock() {
  const [chosen, setChosen] = useState('as it is');
  const [isBehind, setIsBehind] = useState(false);
  useEffect(() => {
    if (!isBehind) return undefined;
    document.hasFocus = () => false;
    return () => void Reflect.deleteProperty(document, 'hasFocus');
  }, [isBehind]);
  return (
    <fieldset className="buttons">
      <legend>Time passes</legend>
      {Object.entries(SPEEDS).map(([name, times]) => (
        <Radio
          key={name}
          name="speed"
          label={name}
          checked={name === chosen}
          onChange={() => {
            setChosen(name);
            runClock(times);
          }}
        />
      ))}
      <Checkbox label="The window is behind others" checked={isBehind} onChange={setIsBehind} />
    </fieldset>
  );
}
