/**
 * The page's end of what the shell does with recorded meetings: it decodes the recordings that its process keeps, and hands that one a
 * WAV file of the part that is asked for.
 */
import { fieldsOf, listOf } from '@/domain/unknown-value';
import { wavOf } from '../../sound/wav';
import { fileNameOf, LIVE_PREFIX } from '../file-name';
import type { HostProcessLine } from '../process';
import type { RecordingHost } from '../recording-host';
import { decode, RATE } from './bridge';

interface Range {
  readonly sessionId: string;
  readonly startMs: number;
  readonly endMs: number;
}

export function answerForMeetings({ answers }: RecordingHost, process: HostProcessLine): void {
  const keep = async (name: string, samples: Int16Array) => {
    const wav = wavOf([samples], RATE);
    const source = await process.call('media.stageSource', [{ name, size: wav.length, lastModified: 0 }]);
    await process.call('media.stageSourcePart', [{ id: fieldsOf(source)['id'], offset: 0 }, wav]);
    return source;
  };
  answers.set('media.meetingRange', async ({ sessionId, startMs, endMs }: Range) => {
    const samples = await soundOf(process, sessionId);
    const [from, to] = [startMs, endMs].map((ms) => (ms / 1000) * RATE);
    return keep(`${sessionId}.wav`, samples.subarray(from, to));
  });
  answers.set('media.prepareMeeting', async (sessionIds: readonly string[]) => {
    const sounds: Int16Array[] = [];
    for (const id of sessionIds) sounds.push(await soundOf(process, id));
    const whole = new Int16Array(sounds.reduce((length, sound) => length + sound.length, 0));
    let at = 0;
    for (const sound of sounds) {
      whole.set(sound, at);
      at += sound.length;
    }
    const source = await keep('meeting.wav', whole);
    return process.call('media.prepareSource', [fieldsOf(source)['id']]);
  });
}

async function soundOf(process: HostProcessLine, sessionId: string): Promise<Int16Array> {
  const kept = listOf(await process.call('listRecoveryRecordings', [])).map(fieldsOf);
  const names = [fileNameOf(sessionId), LIVE_PREFIX + fileNameOf(sessionId)];
  const own = kept.find(({ name }) => names.includes(String(name).replace(/\.\w+$/, '')));
  if (!own) throw new Error('MEETING_TAKES_NOT_HERE');
  const { bytes } = fieldsOf(await process.call('readRecoveryRecording', [own['path']]));
  return decode(new Blob([bytes as Uint8Array<ArrayBuffer>]));
}
