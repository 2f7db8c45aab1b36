/** A computer whose microphones and calls speak numbers, in place of the real one, for as long as a page wants it. */
import { useEffect, useState } from 'react';
import { useLiveStore } from '@/recordings/live/live-store';
import { host } from '../../host';
import { type PretendedComputer, startComputer } from '../call-sound/computer';

/** The page has one set of inputs at a time. */
let earlierIsOff = Promise.resolve();

/** Undefined until it is there. */
export function usePretendedComputer(isPretending: boolean): PretendedComputer | undefined {
  const [computer, setComputer] = useState<PretendedComputer>();
  useEffect(() => {
    if (!isPretending) {
      // A page gets the sound of another tab by sharing a screen, which Linux does in its own way.
      earlierIsOff = earlierIsOff.then(() => void host?.answers.set('platform', 'win32'));
      return undefined;
    }
    const starting = earlierIsOff.then(() => startComputer(false, { speech: true }));
    void starting.then(setComputer);
    return () => {
      setComputer(undefined);
      earlierIsOff = starting.then(async ({ switchOff }) => {
        await useLiveStore.getState().stop();
        switchOff();
      });
    };
  }, [isPretending]);
  return computer;
}
