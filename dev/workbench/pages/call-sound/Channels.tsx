/** What is sent on of a call: the level of each channel, the words on it, and how long its longest silence was. */
import { useEffect, useState } from 'react';
import { meetingChannelCount } from '@/recordings/audio/meeting/meeting-audio';
import { levelFromRms, rmsOf } from '@/recordings/audio/mic-level';
import { createPcmCapture } from '@/recordings/audio/pcm-capture';
import { createEar } from '../../../sound/numbers';

const RATE = 16_000;

interface Heard {
  readonly frames: number;
  readonly level: number;
  readonly words: readonly string[];
  /** Blocks in a row without any sound. */
  readonly silent: number;
  readonly longest: number;
}

export function Channels({ stream }: { readonly stream: MediaStream }) {
  const [heard, setHeard] = useState<readonly Heard[]>([]);
  useEffect(() => {
    const capture = createPcmCapture();
    const ears = [createEar(RATE), createEar(RATE)];
    const hear = (channels: readonly Float32Array[]) => {
      const words = channels.map((samples, at) => ears[at]?.(samples).map(({ word }) => word) ?? []);
      const levels = channels.map(rmsOf);
      const { length } = channels[0] ?? [];
      setHeard((before) => levels.map((level, at) => next(before[at], level, words[at] ?? [], length)));
    };
    capture.start({
      stream,
      channels: meetingChannelCount(),
      targetSampleRate: RATE,
      onChannels: hear,
      onChunk: (samples) => hear([samples]),
    });
    return () => {
      capture.stop();
      setHeard([]);
    };
  }, [stream]);
  return (
    <table aria-label="Channels">
      <tbody>
        {heard.map(({ frames, level, words, longest }, at) => (
          <tr key={at}>
            <td>{at === 0 ? 'The person' : 'The others'}</td>
            <td>
              <meter value={levelFromRms(level)} />
            </td>
            <td>{frames} frames</td>
            <td>silent for {((longest * frames) / RATE).toFixed(1)} s at most</td>
            <td>{words.slice(-8).join(' ')}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function next(before: Heard | undefined, level: number, words: readonly string[], frames = 0): Heard {
  const silent = level === 0 ? (before?.silent ?? 0) + 1 : 0;
  return {
    frames,
    level,
    words: [...(before?.words ?? []), ...words].slice(-8),
    silent,
    longest: Math.max(before?.longest ?? 0, silent),
  };
}
