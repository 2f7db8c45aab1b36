/** Makes the sound of a reading, chunk by chunk, a little ahead of what is heard. */
import { mp3DurationSeconds } from '@/domain/sound/mp3-duration';
import { fieldsOf, trimmedText } from '@/domain/unknown-value';
import { accountBoundTtsApi } from '@/foundation/cloud/api/api';
import { isSessionGoneError, isUnauthorizedApiError } from '@/foundation/cloud/api/cloud-auth-retry';
import { renewSessionBeforeCapture } from '@/foundation/cloud/api/session-renewal';
import { abortableDelay } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { transientRetry } from '@/foundation/failures/transient-retry';
import { downloadSpeechAudio } from './speech-audio';
import { changeReading, hasSound, nextChange, type ReadAloudState, type SpeechChunk } from './speech-state';

const CONTEXT = 'tts.prefetch';
const TTS_RENEWAL_WAIT_MS = 5_000;
/** So that a long note begins at once, and one that is stopped has cost little. */
const WARM_AHEAD_CHUNKS = 2;

/** Ends when the chunk has sound. All who ask for the same one share a run. */
export function generateSpeechChunk(index: number, reading: ReadAloudState): Promise<void> {
  const chunk = reading.chunks[index];
  if (!chunk || hasSound(chunk) || reading.end.signal.aborted) return Promise.resolve();
  if (reading.failure?.chunk === index) changeReading(reading, { failure: null });
  chunk.making ??= makeSound(chunk, reading).finally(() => {
    chunk.making = undefined;
  });
  return chunk.making;
}

async function makeSound(chunk: SpeechChunk, reading: ReadAloudState): Promise<void> {
  const { voice, language, accountOwner } = reading;
  const { signal } = reading.end;
  await Promise.race([
    renewSessionBeforeCapture(undefined, undefined, 'tts'),
    abortableDelay(signal, TTS_RENEWAL_WAIT_MS),
  ]);

  // Each repetition is the same request for the cloud, which speaks and charges once.
  const idempotencyKey = crypto.randomUUID();
  const speech = accountBoundTtsApi(accountOwner);
  const answer = await transientRetry(
    () => speech.synthesize({ text: chunk.text, voice, language }, { signal, idempotencyKey }),
    { signal },
  );
  signal.throwIfAborted();
  const url = trimmedText(fieldsOf(answer)['audio_url']);
  const audio = await downloadSpeechAudio(url, signal);
  signal.throwIfAborted();
  if (!audio.ok) {
    // The player may still reach what this page may not read.
    if (audio.kind !== 'network' || reading.stream === 'playing') throw new Error(audio.message);
    chunk.url = url;
    return changeReading(reading);
  }
  const seconds = /^$|mpeg|mp3/.test(audio.blob.type)
    ? mp3DurationSeconds(new Uint8Array(await audio.blob.arrayBuffer()))
    : 0;
  signal.throwIfAborted();
  if (seconds === 0) throw new Error('Text-to-speech returned invalid MP3 audio');
  Object.assign(chunk, { blob: audio.blob, seconds });
  changeReading(reading);
  useNotificationsStore.getState().markContextRead(CONTEXT);
}

const warming = new WeakSet<ReadAloudState>();

/** Keeps the chunk that is heard and the next two ready, until the reading ends or one of them fails. */
export async function warmAheadSpeech(reading: ReadAloudState): Promise<void> {
  if (warming.has(reading)) return;
  warming.add(reading);
  while (!reading.end.signal.aborted) {
    const { chunks, currentIdx } = reading;
    const near = chunks.slice(currentIdx, currentIdx + 1 + WARM_AHEAD_CHUNKS);
    const next = near.findIndex((chunk) => !hasSound(chunk));
    if (next < 0) {
      await nextChange(reading);
      continue;
    }
    try {
      await generateSpeechChunk(currentIdx + next, reading);
    } catch (failure) {
      markSpeechChunkFailed(currentIdx + next, reading, failure);
      break;
    }
  }
  warming.delete(reading);
}

/** The person hears of the same failure once. */
export function markSpeechChunkFailed(chunk: number, reading: ReadAloudState, failure: unknown): void {
  if (reading.end.signal.aborted) return;
  const known = reading.failure;
  const message = personFacingMessage(failure);
  const sessionIssue = isSessionGoneError(failure) ? 'signed-out' : isUnauthorizedApiError(failure) ? 'renewing' : null;
  changeReading(reading, { failure: { chunk, message, sessionIssue, at: Date.now() } });
  if (known?.chunk === chunk && known.message === message) return;
  if (sessionIssue !== 'renewing') return reportError(CONTEXT, failure);
  logErrorOnly(CONTEXT, failure);
  const entry = { message, context: CONTEXT, source: 'network' };
  useNotificationsStore.getState().pushLog(entry, 'warning');
}
