/** A conversation that is recorded, with or without a note, while lines break, inputs are pulled and the computer sleeps. */
import { useEffect, useState } from 'react';
import '@/recordings/translate';
import { setMicRecoveryHandler } from '@/recordings/audio/mic-notice';
import { chooseMeetingMicBack } from '@/recordings/inputs/mic-switch';
import { Checkbox } from '@/ui/Choice';
import { MeetingNotices } from '../MeetingNotices';
import { Notices } from '../Notices';
import { Devices } from './call-sound/Devices';
import { MeetingInNote } from './meeting/MeetingInNote';
import { answerRecordingNotices } from './meeting/notice-answers';
import { Recording } from './meeting/Recording';
import { Screen } from './meeting/Screen';
import { MissingText, Text } from './meeting/Text';
import { Trouble } from './meeting/Trouble';
import { usePretendedComputer } from './meeting/use-pretended-computer';
import { KeptRecordings } from './microphones/KeptRecordings';

/**
 * The page starts with pretended inputs. The checkbox below changes isPretending, and that flag
 * alone decides whose microphones and calls the recording, the note and the notices deal with.
 */
export default function MeetingPage() {
  const [isPretending, setIsPretending] = useState(true);
  // Undefined while the pretended inputs are starting, and for as long as the real ones are in
  // use. That is why Devices is drawn only once there is a computer to hand it.
  const computer = usePretendedComputer(isPretending);
  // Both answers are set up on mount and read nothing from the render, so the list of dependencies
  // is empty. What answerRecordingNotices returns is the cleanup: leaving the page gives the
  // notices back to the resolver of the meeting itself.
  useEffect(() => {
    setMicRecoveryHandler(chooseMeetingMicBack);
    return answerRecordingNotices();
  }, []);
  return (
    <>
      <h2>Meeting</h2>
      <p>
        The cloud understands English numbers. Without the pretended inputs the page records this computer’s own: a call
        in another tab, for one.
      </p>
      {/* What changes all the time stands below the note, which would move otherwise. */}
      <h3>In a note</h3>
      <MeetingInNote />
      <h3>The recording</h3>
      <Recording />
      <h3>Text</h3>
      <Text />
      <MissingText />
      <h3>What the person is told</h3>
      <MeetingNotices />
      <Notices />
      <KeptRecordings />
      <h3>Inputs</h3>
      <Checkbox label="Pretended inputs" checked={isPretending} onChange={setIsPretending} />
      {computer && <Devices computer={computer} />}
      <Screen />
      <Trouble />
    </>
  );
}
