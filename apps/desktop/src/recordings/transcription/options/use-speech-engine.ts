import { useEffect, useState } from 'react';
import { type LocalTranscriptionStatus, refreshLocalTranscriptionStatus } from '../media/local-stt';

/** The engine of this computer, for questions about a recording. Undefined unless the person has chosen it. */
export function useSpeechEngine(): LocalTranscriptionStatus | undefined {
  const [engine, setEngine] = useState<LocalTranscriptionStatus>();
  useEffect(() => {
    let isShown = true;
    const take = (status?: LocalTranscriptionStatus) => isShown && setEngine(status);
    // One that can't be asked says so by itself.
    refreshLocalTranscriptionStatus().then(take, () => undefined);
    return () => {
      isShown = false;
    };
  }, []);
  return engine?.enabled ? engine : undefined;
}
