/** What was written down, and what wasn't. */
import { useEffect, useState } from 'react';
import { formatMsClock } from '@/domain/durations';
import { liveGapSnapshot } from '@/recordings/live/live-run';
import { useLiveStore } from '@/recordings/live/live-store';
import type { GapToFill } from '@/recordings/transcription/missing-text';

/** Hours of text would be long in drawing. */
const ROWS = 50;

export function Text() {
  const { segments, interimText } = useLiveStore();
  return (
    <table aria-label="Text">
      <tbody>
        {segments.slice(-ROWS).map(({ id, start_ms: start, speaker, channel, text }) => (
          <tr key={id}>
            <td>{start == null ? '' : formatMsClock(start)}</td>
            <td>{speaker ?? (channel === 1 ? 'The others' : 'The person')}</td>
            <td>{text}</td>
          </tr>
        ))}
        <tr>
          <td />
          <td />
          <td>
            <em>{interimText}</em>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

export function MissingText() {
  const atTheEnd = useLiveStore(({ untranscribedGaps }) => untranscribedGaps);
  const [meanwhile, setMeanwhile] = useState<readonly GapToFill[]>([]);
  useEffect(() => {
    const timer = setInterval(() => setMeanwhile(liveGapSnapshot()), 500);
    return () => clearInterval(timer);
  }, []);
  return (
    <ul aria-label="Without text">
      {[...atTheEnd, ...meanwhile].map(({ sessionId, fileStartMs, fileEndMs }, index) => (
        <li key={index}>
          No text from {formatMsClock(fileStartMs)} to {formatMsClock(fileEndMs)} of the recording{' '}
          {sessionId.slice(0, 8)}
        </li>
      ))}
    </ul>
  );
}
