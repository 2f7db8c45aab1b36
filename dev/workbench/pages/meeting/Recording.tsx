/** The recording: what a person can do with it, and how it is. */
import { useEffect, useState } from 'react';
import { useLiveStore } from '@/recordings/live/live-store';
import { isOver, NO_RECORDING } from '@/recordings/live/live-state';
import { createMicLevelReader, levelFromRms } from '@/recordings/audio/mic-level';
import { useMeetingInputHealthStore } from '@/recordings/inputs/meeting-input-store';
import { Button } from '@/ui/Button';
import { Radio } from '@/ui/Choice';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { StateTable } from '../../StateTable';
import { whatDiffers } from '../inputs/what-differs';

export function Recording() {
  // What is named here stays out of the table below. The actions serve the buttons, segments are
  // shown as a count, since the texts have a table of their own, and meterStream and the gaps are
  // dropped. The rest goes to whatDiffers, with NO_RECORDING to compare it with.
  const { start, pause, resume, stop, segments, meterStream: _, untranscribedGaps: __, ...state } = useLiveStore();
  // Some of these return promises. The click handler calls them without arguments and doesn't
  // wait, so the status beside the buttons is what shows how far a press has come.
  const presses = {
    Start() {
      // At its end a recording forgets that it was to have both sides of a call.
      if (isOver(state)) state.setSource(state.source, { mixMicWithSystem: true });
      return start();
    },
    Pause: pause,
    Resume: resume,
    Stop: () => stop(),
    // Ends through the same function as Stop. The second argument is what marks the end as a
    // cancellation.
    Cancel: () => stop(null, 'cancel'),
  };
  return (
    <>
      <Source isOff={!isOver(state)} />
      <div className="buttons">
        {Object.entries(presses).map(([name, press]) => (
          <Button key={name} variant="outline" size="sm" onClick={() => void press()}>
            {name}
          </Button>
        ))}
        <output aria-label="Status">
          {state.status}
          {state.stopping && ', closing'}
        </output>
      </div>
      <Meters />
      <section aria-label="What the recording shows">
        <StateTable state={{ segments: segments.length, ...whatDiffers(state, NO_RECORDING) }} />
      </section>
      <Processes />
    </>
  );
}

/**
 * The labels of the radio buttons and the source that each stands for. With as const the values
 * keep their literal types, which setSource can take without a cast.
 */
const PLACES = { 'A call': 'system', 'People in a room': 'mic' } as const;

/**
 * isOff holds from the start of a recording until isOver says that it has ended, so the source
 * can't be changed under a running one. Both choices ask for the microphone to be mixed with the
 * system's sound, as Start does again before a new recording.
 */
function Source({ isOff }: { readonly isOff: boolean }) {
  const { source, setSource } = useLiveStore();
  return (
    <fieldset className="buttons">
      <legend>Records</legend>
      {Object.entries(PLACES).map(([name, value]) => (
        <Radio
          key={name}
          name="source"
          label={name}
          checked={value === source}
          disabled={isOff}
          onChange={() => setSource(value, { mixMicWithSystem: true })}
        />
      ))}
    </fieldset>
  );
}

/**
 * The two sides come from the store of input health and not from the recording, so each has its
 * own meter. A side without a stream stands at zero.
 */
function Meters() {
  const { micStream, systemStream } = useMeetingInputHealthStore();
  return (
    <div className="buttons">
      <Meter label="The person" stream={micStream} />
      <Meter label="The others" stream={systemStream} />
    </div>
  );
}

function Meter({ label, stream }: { readonly label: string; readonly stream: MediaStream | null }) {
  const [level, setLevel] = useState(0);
  // Runs again when the stream is another one, as after a change of microphone: the old reader is
  // closed before a new one is made. Without a stream there is neither reader nor timer.
  useEffect(() => {
    const reader = stream && createMicLevelReader(stream);
    if (!reader) return undefined;
    // Ten readings a second. The meter element has its default range from 0 to 1, so the level has
    // to lie within that to be shown in full.
    const timer = setInterval(() => setLevel(levelFromRms(reader.read())), 100);
    return () => {
      // The timer goes first, so that nothing reads from a closed reader. The level returns to
      // zero because the bar would otherwise stay at the last sound heard.
      clearInterval(timer);
      reader.close();
      setLevel(0);
    };
  }, [stream]);
  return (
    <label>
      {label} <meter value={level} />
    </label>
  );
}

/**
 * Takes the first three live recordings in the order in which the store holds them. Other kinds of
 * process are filtered out before the cut, so they can't use up the three places.
 */
function Processes() {
  const processes = useProcessesStore(({ localProcesses }) => localProcesses);
  return (
    <ul aria-label="Processes">
      {processes
        .filter(({ type }) => type === 'live_recording')
        .slice(0, 3)
        .map(({ id, title, status, done, total }) => (
          <li key={id}>
            {title}: {status}, {done} of {total}
          </li>
        ))}
    </ul>
  );
}
