/** Lets a reading be heard: as one stream where the browser can, and otherwise chunk by chunk. */
import { logErrorOnly } from '@/foundation/failures/report-error';
import { generateSpeechChunk, markSpeechChunkFailed, warmAheadSpeech } from './generate-speech';
import { endReading, openSound, startSound } from './reading-sound';
import { changeReading, hasSound, type ReadAloudState } from './speech-state';
import { canStream, playAsStream } from './stream-playback';

interface Place {
  readonly chunk: number;
  readonly seconds: number;
}

/** The last one that was asked for. */
const wanted = new WeakMap<ReadAloudState, Place>();

/** Plays on from there to the end. A later call takes the place of this one. */
export async function playSpeechFrom(reading: ReadAloudState, place: Place): Promise<void> {
  const isOver = () => reading.end.signal.aborted || wanted.get(reading) !== place;
  wanted.set(reading, place);
  if (isOver()) return;
  reading.sound?.drop();
  const chunk = reading.chunks[place.chunk];
  if (!chunk) return endReading(reading, 'completed');
  changeReading(reading, {
    currentIdx: place.chunk,
    currentTime: place.seconds,
    status: reading.wantsPlay ? 'loading' : 'paused',
    isStarved: false,
  });
  const guessedSeconds = chunk.seconds;
  const making = generateSpeechChunk(place.chunk, reading);
  void warmAheadSpeech(reading);
  try {
    await making;
  } catch (failure) {
    return markSpeechChunkFailed(place.chunk, reading, failure);
  }
  if (isOver()) return;

  if (place.chunk === 0 && place.seconds === 0 && canStream(reading)) {
    const leave = (failure: unknown) => {
      logErrorOnly('tts.mediaSourceFallback', failure);
      leaveStream(reading, placeOf(reading));
    };
    return playAsStream(reading, leave).catch(leave);
  }
  const sound = openSound(reading, chunk.blob ?? chunk.url ?? '');
  const { audio, dropped: signal } = sound;
  // Somebody who jumps into a chunk that had no sound yet means its middle, however long it turned out to be.
  audio.currentTime = (place.seconds * chunk.seconds) / guessedSeconds;
  const hear = (event: string, listener: () => void) => audio.addEventListener(event, listener, { signal });
  hear('durationchange', () => {
    if (Number.isFinite(audio.duration)) chunk.seconds = audio.duration;
  });
  hear('timeupdate', () => changeReading(reading, { currentTime: audio.currentTime }));
  hear('error', () => endReading(reading, { error: 'Audio playback failed' }));
  hear('ended', () => playNext(reading));
  await startSound(reading, sound);
}

/** Plays the next piece. One that failed isn't tried again before somebody asks for it. */
function playNext(reading: ReadAloudState): void {
  const next = reading.currentIdx + 1;
  const chunk = reading.chunks[next];
  const isMissing = reading.failure !== null && chunk !== undefined && !hasSound(chunk);
  if (!isMissing) return void playSpeechFrom(reading, { chunk: next, seconds: 0 });
  reading.sound?.drop();
  changeReading(reading, { currentIdx: next, currentTime: 0, status: 'loading' });
}

function placeOf({ currentIdx, currentTime }: ReadAloudState): Place {
  return { chunk: currentIdx, seconds: currentTime };
}

function leaveStream(reading: ReadAloudState, place: Place): void {
  reading.stream = 'left';
  void playSpeechFrom(reading, place);
}

// What the person does

export function pauseSpeech(reading: ReadAloudState): void {
  reading.sound?.audio.pause();
  changeReading(reading, { wantsPlay: false, status: 'paused' });
}

/** Goes on speaking, and tries again what failed. */
export function resumeSpeech(reading: ReadAloudState): void {
  reading.wantsPlay = true;
  if (reading.sound) void startSound(reading, reading.sound);
  retrySpeech(reading);
}

export function retrySpeech(reading: ReadAloudState): void {
  changeReading(reading, { failure: null });
  if (reading.sound) void warmAheadSpeech(reading);
  else void playSpeechFrom(reading, placeOf(reading));
}

export function seekSpeech(reading: ReadAloudState, place: Place): void {
  const { sound, chunks, currentIdx, stream } = reading;
  const before = stream === 'playing' ? chunks.slice(0, place.chunk) : [];
  const time = before.reduce((sum, { seconds }) => sum + seconds, place.seconds);
  // Of a long stream the browser has dropped what was played long ago; there it would stand still for good.
  const isThere = sound && (stream === 'playing' ? isBuffered(sound.audio, time) : place.chunk === currentIdx);
  if (!isThere) return leaveStream(reading, place);
  sound.audio.currentTime = time;
  changeReading(reading, { currentIdx: place.chunk, currentTime: place.seconds });
}

function isBuffered({ buffered }: HTMLAudioElement, time: number): boolean {
  return Array.from({ length: buffered.length }, (_, part) => part).some(
    (part) => buffered.start(part) <= time && time < buffered.end(part),
  );
}

export function setSpeechRate(reading: ReadAloudState, playbackRate: number): void {
  if (reading.sound) reading.sound.audio.playbackRate = playbackRate;
  changeReading(reading, { playbackRate });
}
