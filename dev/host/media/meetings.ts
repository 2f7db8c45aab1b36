/**
 * What the shell does with the recordings of meetings, also of those that still grow: the part that is asked for becomes a file of its
 * own, to be transcribed like any other.
 */
import { readFile } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { soundIn, type SoundPiece } from '../../sound/decode';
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
  const keep = async (name: string, samples: Int16Array) => {
    const wav = wavOf([samples], RECORDING_RATE);
    const source = await media['media.stageSource']({ name, size: wav.length, lastModified: 0 });
    await media['media.stageSourcePart']({ id: source.id, offset: 0 }, wav);
    return source;
  };

  const whole = async (sessionIds: readonly string[]) => {
    const sounds: Int16Array[] = [];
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

/** All channels as one. Whatever is written meanwhile doesn't wait for hours to be read. */
async function soundBetween(recording: Uint8Array, startMs = 0, endMs = Infinity): Promise<Int16Array> {
  const [from, to] = [startMs, endMs].map((ms) => Math.round((ms / 1000) * RECORDING_RATE)) as [number, number];
  const pieces: Int16Array[] = [];
  let at = 0;
  for await (const piece of soundIn(recording)) {
    const samples = mixed(piece);
    pieces.push(samples.subarray(Math.max(0, from - at), Math.max(0, to - at)));
    at += samples.length;
    if (at >= to) break;
    await nextTurn();
  }
  return joined(pieces);
}

function mixed({ rate, channels }: SoundPiece): Int16Array {
  const step = rate / RECORDING_RATE;
  const length = Math.round((channels[0]?.length ?? 0) / step);
  return Int16Array.from({ length }, (_, index) => {
    const sum = channels.reduce((all, channel) => all + (channel[Math.floor(index * step)] ?? 0), 0);
    return Math.max(-32_768, Math.min(32_767, Math.round((sum / channels.length) * 32_768)));
  });
}

function joined(parts: readonly Int16Array[]): Int16Array {
  const whole = new Int16Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
