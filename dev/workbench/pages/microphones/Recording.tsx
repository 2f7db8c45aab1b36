/** Records as a dictation does, without making a text of it. */
import { useEffect, useRef, useState } from 'react';
import { randomHexId } from '@/domain/random-id';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { describeCaptureStartIssue } from '@/recordings/audio/capture-start-failure';
import { type SharedMicLease, acquireSharedMicrophone } from '@/recordings/audio/shared-microphone';
import {
  DICTATION_RECORDER_SLICE_MS,
  drainAndStopRecorder,
  startDictationRecorder,
} from '@/recordings/dictation/recorder-drain';
import { streamDictationRecoveryChunk } from '@/recordings/dictation/recovery-stream';
import { Button } from '@/ui/Button';
import { Meter } from './Meter';

/**
 * A recorder and the hold on the microphone that feeds it. They begin and end together.
 */
interface Take {
  readonly lease: SharedMicLease;
  readonly recorder: MediaRecorder;
}

export function Recording() {
  const [take, setTake] = useState<Take>();
  // Present while the microphone is being asked for. The button reads "Cancel" in that time and
  // aborts through it.
  const [starting, setStarting] = useState<AbortController>();
  const [problem, setProblem] = useState('');
  const [kilobytes, setKilobytes] = useState(0);
  // The same take as in the state, for the cleanup below. That belongs to the first render, whose
  // state never holds a take.
  const current = useRef<Take>(undefined);
  useEffect(() => () => void (current.current && end(current.current)), []);

  const start = async () => {
    const start = new AbortController();
    setStarting(start);
    setProblem('');
    let bytes = 0;
    try {
      // Waits for the microphone, which may take as long as the person needs to allow it. The
      // signal lets Cancel end the wait.
      const lease = await acquireSharedMicrophone(useSettingsStore.getState().audioDevice, false, start.signal);
      // The time is cut after the seconds, and four random digits keep takes of the same second
      // apart.
      const sessionId = `take ${new Date().toISOString().slice(0, 19)} ${randomHexId().slice(0, 4)}`;
      const keep = (block: Blob) => {
        // The total is rounded, not each block: two blocks of 600 bytes show 1 kB, where rounded
        // parts would add up to 2.
        setKilobytes(Math.round((bytes += block.size) / 1000));
        streamDictationRecoveryChunk(block, sessionId);
      };
      const recorder = startDictationRecorder(lease.stream, keep, DICTATION_RECORDER_SLICE_MS, undefined, sessionId);
      current.current = { lease, recorder };
      setTake(current.current);
    } catch (failure) {
      const { title, detail } = describeCaptureStartIssue('recording', failure);
      // A start that the person cancelled also ends here as a failure, but isn't told as a
      // problem.
      if (!start.signal.aborted) setProblem(`${title}. ${detail}`);
    } finally {
      setStarting(undefined);
    }
  };
  const stop = async (ended: Take) => {
    // Cleared before the wait, so that leaving the page while the recorder drains doesn't end the
    // same take a second time.
    current.current = undefined;
    await end(ended);
    setTake(undefined);
  };
  return (
    <>
      <h3>A recording</h3>
      <div className="buttons">
        {take ? (
          <Button variant="outline" size="sm" onClick={() => void stop(take)}>
            Stop
          </Button>
        ) : (
          <Button variant="outline" size="sm" onClick={() => (starting ? starting.abort() : void start())}>
            {starting ? 'Cancel' : 'Record'}
          </Button>
        )}
        {take && <Meter stream={take.lease.stream} />}
        <output>{kilobytes} kB</output>
        {problem && <span role="alert">{problem}</span>}
      </div>
    </>
  );
}

async function end({ lease, recorder }: Take): Promise<void> {
  // The recorder has to give its last block while the microphone still runs. Released first, the
  // stream could end under it.
  await drainAndStopRecorder(recorder);
  lease.release();
}
