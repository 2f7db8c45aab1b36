/** What was written down, and what wasn't. */
import { useEffect, useState } from 'react';
import { formatMsClock } from '@/domain/durations';
import { liveGapSnapshot } from '@/recordings/live/live-run';
import { useLiveStore } from '@/recordings/live/live-store';
import type { GapToFill } from '@/recordings/transcription/missing-text';

/** Hours of text would be long in drawing. */
const ROWS = 50;

/**
 * Draws the end of the text: of 120 segments the 71st to the 120th, and all of them when there are
 * 50 or fewer. The interims follow in italics, keyed by channel, so there can be one row for each
 * channel and one for sound without any. A start of 0 is a time like others; the cell is empty
 * just for null and undefined.
 */
export function Text() {
  const { segments, interims } = useLiveStore();
  return (
    <table aria-label="Text">
      <tbody>
        {segments.slice(-ROWS).map(({ id, start_ms: start, speaker, channel, text }) => (
          <tr key={id}>
            <td>{start == null ? '' : formatMsClock(start)}</td>
            <td>{speaker ?? sideOf(channel)}</td>
            <td>{text}</td>
          </tr>
        ))}
        {interims.map(({ channel, text }) => (
          <tr key={channel ?? 'all'}>
            <td />
            <td>{sideOf(channel)}</td>
            <td>
              <em>{text}</em>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * Channel 1 is the other side. Channel 0 and a missing channel both count as the person. A segment
 * with a speaker shows that instead.
 */
const sideOf = (channel: number | null | undefined) => (channel === 1 ? 'The others' : 'The person');

export function MissingText() {
  const atTheEnd = useLiveStore(({ untranscribedGaps }) => untranscribedGaps);
  const [meanwhile, setMeanwhile] = useState<readonly GapToFill[]>([]);
  // The gaps of a running recording come from a plain function that tells nobody of changes, so it
  // is asked twice a second. Those in the store arrive by subscription and are listed first.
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
