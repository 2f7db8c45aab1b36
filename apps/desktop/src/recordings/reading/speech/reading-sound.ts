/** The sound of a reading: opened, started and ended here, so that no address of one stays behind. */
import { describeError } from '@/foundation/failures/technical-text';
import { isAbortError } from '@/foundation/failures/abort';
import { changeReading, type ReadAloudState, type ReadingSound } from './speech-state';

/** Takes the place of what was heard before. A text is the address of a sound. */
export function openSound(reading: ReadAloudState, source: Blob | MediaSource | string): ReadingSound {
  reading.sound?.drop();
  const url = typeof source === 'string' ? source : URL.createObjectURL(source);
  const audio = new Audio(url);
  audio.playbackRate = reading.playbackRate;
  const end = new AbortController();
  const sound: ReadingSound = {
    audio,
    dropped: end.signal,
    drop() {
      end.abort();
      audio.pause();
      audio.removeAttribute('src');
      if (typeof source !== 'string') URL.revokeObjectURL(url);
      if (reading.sound === sound) reading.sound = null;
    },
  };
  reading.sound = sound;
  return sound;
}

/** Plays it, unless the person has paused. A browser may refuse, which ends the reading. */
export async function startSound(reading: ReadAloudState, { audio, dropped }: ReadingSound): Promise<void> {
  changeReading(reading, { status: reading.wantsPlay ? 'playing' : 'paused' });
  if (!reading.wantsPlay) return;
  try {
    await audio.play();
  } catch (failure) {
    // A pause right after the start refuses it, too.
    if (!dropped.aborted && !isAbortError(failure)) endReading(reading, { error: describeError(failure) });
  }
}

export function endReading(reading: ReadAloudState, outcome: NonNullable<ReadAloudState['outcome']>): void {
  if (reading.outcome) return;
  reading.end.abort();
  reading.sound?.drop();
  changeReading(reading, { status: 'idle', outcome });
}
