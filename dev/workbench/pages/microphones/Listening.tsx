/** A live capture: its stream stays the same while microphones come and go. */
import { useEffect, useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type RelayEvent, closeMicRelay, openMicrophoneStream } from '@/recordings/audio/live-microphone';
import { Button } from '@/ui/Button';
import { Meter } from './Meter';

export function Listening() {
  // Set while the capture runs. The button and the meter both go by it.
  const [stream, setStream] = useState<MediaStream>();
  const [told, setTold] = useState<readonly string[]>([]);
  // The effect returns closeMicRelay itself as its cleanup, so leaving the page lets the
  // microphone go.
  useEffect(() => closeMicRelay, []);
  // Adds to the newest list through a function. The events come long after the render in which the
  // capture was started, and the list known to that render would lack the lines since.
  const tell = (line: string) => setTold((lines) => [...lines, line]);
  const start = async () => {
    setTold([]);
    try {
      // The callback goes on being called while the stream lives; a change of microphone comes as
      // a line, not as a new stream.
      setStream(await openMicrophoneStream(useSettingsStore.getState().audioDevice, (event) => tell(lineOf(event))));
    } catch (failure) {
      tell(personFacingMessage(failure));
    }
  };
  const stop = () => {
    closeMicRelay();
    setStream(undefined);
  };
  return (
    <>
      <h3>A live capture</h3>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => (stream ? stop() : void start())}>
          {stream ? 'Stop listening' : 'Listen'}
        </Button>
        {stream && <Meter stream={stream} />}
      </div>
      <ol aria-label="What the capture was told">
        {told.map((line, index) => (
          <li key={index}>{line}</li>
        ))}
      </ol>
    </>
  );
}

/**
 * Three cases: the microphone was lost, one took over from another, or one speaks with none before
 * it. If Desk is pulled and Headset follows, the line is "Headset in place of Desk."
 */
function lineOf(event: RelayEvent): string {
  if (event.type === 'lost') return 'The microphone is gone.';
  return event.left ? `${event.label} in place of ${event.left.label}.` : `${event.label} speaks.`;
}
