/**
 * What the shell does with the recordings of meetings, also of those that still grow: the part that is asked for becomes a file of its
 * own, to be transcribed like any other.
 */
import { readFile } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { soundIn } from '../../sound/decode';
import { RECORDING_RATE } from '../../sound/recording';
import { wavOf } from '../../sound/wav';
import { fileNameOf, LIVE_PREFIX } from '../file-name';
import type { recordingMembers } from '../recordings';
import type { mediaMembers } from './members';

interface Range {
  readonly sessionId: string;
  readonly startMs: number;
  readonly endMs: number;
}

type Recordings = Pick<ReturnType<typeof recordingMembers>['calls'], 'listRecoveryRecordings'>;

export function meetingMembers(recordings: Recordings, media: ReturnType<typeof mediaMembers>) {
  const read = async (sessionId: string) => {
    const live = [sessionId, `${sessionId} at the end`].map((id) => LIVE_PREFIX + fileNameOf(id));
    const all = await recordings.listRecoveryRecordings();
    // The copy of a quit has more than the file that was left.
    const [own] = all
      .filter(({ name }) => [fileNameOf(sessionId), ...live].includes(basename(name, extname(name))))
      .toSorted((one, other) => other.bytes - one.bytes);
    if (!own) throw new Error('MEETING_TAKES_NOT_HERE');
    return readFile(own.path);
  };
  const keep = async (name: string, sound: Sound) => {
    const wav = wavOf(sound, RECORDING_RATE);
    const source = await media['media.stageSource']({ name, size: wav.length, lastModified: 0 });
    await media['media.stageSourcePart']({ id: source.id, offset: 0 }, wav);
    return source;
  };

  const whole = async (sessionIds: readonly string[]) => {
    const sounds: Sound[] = [];
    for (const id of sessionIds) sounds.push(await soundBetween(await read(id)));
    return keep('meeting.wav', joined(sounds));
  };

  return {
    'media.meetingRange': async ({ sessionId, startMs, endMs }: Range) =>
      keep(`${sessionId}.wav`, await soundBetween(await read(sessionId), startMs, endMs)),
    'media.prepareMeeting': async (sessionIds: readonly string[]) => {
      const { id } = await whole(sessionIds);
      return media['media.prepareSource'](id);
    },
    'media.meetingPlayback': async (sessionIds: readonly string[]) => (await whole(sessionIds)).id,
  };
}

/** The samples of each channel. */
type Sound = readonly Int16Array[];

/** Whatever is written meanwhile doesn't wait for hours to be read. */
async function soundBetween(recording: Uint8Array, startMs = 0, endMs = Infinity): Promise<Sound> {
  const [from, to] = [startMs, endMs].map((ms) => Math.round((ms / 1000) * RECORDING_RATE)) as [number, number];
  const pieces: Sound[] = [];
  let at = 0;
  for await (const { rate, channels } of soundIn(recording)) {
    const sound = channels.map((samples) => resampled(samples, rate));
    pieces.push(sound.map((samples) => samples.subarray(Math.max(0, from - at), Math.max(0, to - at))));
    at += sound[0]?.length ?? 0;
    if (at >= to) break;
    await nextTurn();
  }
  return joined(pieces);
}

function resampled(samples: Float32Array, rate: number): Int16Array {
  const step = rate / RECORDING_RATE;
  return Int16Array.from({ length: Math.round(samples.length / step) }, (_, index) =>
    Math.max(-32_768, Math.min(32_767, Math.round((samples[Math.floor(index * step)] ?? 0) * 32_768))),
  );
}

/** One after the other. A channel that a part doesn't have is silent there. */
function joined(parts: readonly Sound[]): Sound {
  const channels = parts.reduce((most, { length }) => Math.max(most, length), 1);
  const length = parts.reduce((sum, [first]) => sum + (first?.length ?? 0), 0);
  return Array.from({ length: channels }, (_, channel) => {
    const whole = new Int16Array(length);
    let at = 0;
    for (const part of parts) {
      whole.set(part[channel] ?? [], at);
      at += part[0]?.length ?? 0;
    }
    return whole;
  });
}
