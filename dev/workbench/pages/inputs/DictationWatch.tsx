/** Somebody dictates, and the watch over their microphone shows whether it hears them. */
import { useEffect, useRef, useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { acquireSharedMicrophone } from '@/recordings/audio/shared-microphone';
import { startDictationInputHealth, useDictationInputHealthStore } from '@/recordings/inputs/dictation-input-health';
import { Button } from '@/ui/Button';
import { StateTable } from '../../StateTable';
import { now } from './clock';
import { whatDiffers } from './what-differs';

export function DictationWatch() {
  const health = useDictationInputHealthStore();
  const [problem, setProblem] = useState('');
  const stop = useRef((): void => undefined);
  useEffect(() => () => stop.current(), []);

  const start = async () => {
    setProblem('');
    try {
      const { stream, release } = await acquireSharedMicrophone(useSettingsStore.getState().audioDevice);
      const stopWatch = startDictationInputHealth(stream, undefined, { now }, { switchTo });
      stop.current = () => {
        stopWatch();
        release();
      };
    } catch (failure) {
      setProblem(personFacingMessage(failure));
    }
  };
  /** The dictation goes on with another microphone, under a new watch. */
  const switchTo = async (deviceId: string) => {
    stop.current();
    useSettingsStore.getState().setAudioDevice(deviceId);
    await start();
  };
  return (
    <>
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={() => (health.active ? stop.current() : void start())}>
          {health.active ? 'Stop dictating' : 'Dictate'}
        </Button>
        {problem && <span role="alert">{problem}</span>}
      </div>
      <section aria-label="What the dictation shows">
        <StateTable state={whatDiffers(health, useDictationInputHealthStore.getInitialState())} />
      </section>
    </>
  );
}
