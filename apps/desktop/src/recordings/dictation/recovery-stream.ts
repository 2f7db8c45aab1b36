/**
 * Writes a dictation to the disk while it is spoken, block by block, so that it is there if the app ends in the middle:
 *
 *   spoken
 *     │
 *   waiting <── the host refuses, or writes only a part
 *     │  with the next block, or at the end
 *   written
 *
 * A recording can't be read without its beginning, so no block is written before an earlier one. Meanwhile the recording goes on.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { plainText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { type SavedCopy, bytesOf, confirmedCopy, saveDictationAudioBlob } from '@/recordings/audio/backup/saved-copy';
import { translateNow } from '@/recordings/translate';
import { logDictationEvent } from './dictation-log';

interface RecoveryStream {
  /** What isn't on the disk yet, the oldest first. */
  readonly waiting: Blob[];
  hasToldPerson: boolean;
}

const CONTEXT = 'dictation.recoveryChunk';

const streams = new Map<string, RecoveryStream>();

/** Whatever is asked of the host, one after another. */
let last: Promise<unknown> = Promise.resolve();

function inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
  const own = last.then(step);
  last = own.catch(() => undefined);
  return own;
}

/** Returns at once. */
export function streamDictationRecoveryChunk(block: Blob, sessionId: string): void {
  if (!getDesktopBridge()?.streamDictationChunk || !sessionId || block.size === 0) return;
  const stream = streams.get(sessionId) ?? { waiting: [], hasToldPerson: false };
  streams.set(sessionId, stream);
  stream.waiting.push(block);
  void inTurn(() => writeWaiting(sessionId, stream));
}

/** Stops where the host does. */
async function writeWaiting(sessionId: string, stream: RecoveryStream): Promise<void> {
  const { waiting } = stream;
  for (let [block] = waiting; block; [block] = waiting) {
    try {
      const written = await write(block, sessionId);
      waiting.shift();
      if (written === block.size) continue;
      waiting.unshift(block.slice(written, block.size, block.type));
      throw new Error(`Only ${written} of ${block.size} bytes were written`);
    } catch (failure) {
      logDictationEvent('Recovery chunk could not be saved', plainText(failure), 'error');
      if (!stream.hasToldPerson) {
        stream.hasToldPerson = true;
        const message = translateNow('dictationShield.chunkNotSaved');
        reportError(CONTEXT, failure, { message, mustSee: true });
      }
      return;
    }
  }
}

/** How many bytes of the block are on the disk now. A host that doesn't say has written all. */
async function write(block: Blob, sessionId: string): Promise<number> {
  const bytes = await bytesOf(block);
  const answer = await getDesktopBridge()?.streamDictationChunk?.({ sessionId, mimeType: block.type, bytes });
  const { bytes: written } = fieldsOf(answer);
  return typeof written === 'number' && written < block.size ? Math.max(0, written) : block.size;
}

/** Closes the file and gives what it holds; null where there is none, or where the host can't say. */
export async function finalizeDictationStream(sessionId: string): Promise<SavedCopy | null> {
  const finalize = getDesktopBridge()?.finalizeDictationStream;
  if (!finalize || !sessionId) return null;
  const stream = streams.get(sessionId);
  await inTurn(async () => stream && writeWaiting(sessionId, stream));
  streams.delete(sessionId);
  // From here on the recording is saved, or whoever fails to tells of it.
  if (stream?.hasToldPerson) useNotificationsStore.getState().markContextRead(CONTEXT);
  try {
    return confirmedCopy(await finalize(sessionId)) ?? null;
  } catch (failure) {
    const message = translateNow('captureNotice.dictationBackupUnconfirmed');
    logDictationEvent(message, plainText(failure), 'error');
    return null;
  }
}

export function discardRecoveryStream(sessionId: string): void {
  const discard = getDesktopBridge()?.discardDictationStream;
  if (!discard || !sessionId) return;
  streams.delete(sessionId);
  inTurn(async () => discard(sessionId)).catch((failure: unknown) =>
    logDictationEvent('Recovery stream could not be discarded', plainText(failure), 'error'),
  );
}

/**
 * The file that was written while it was spoken, or the whole sound in its place. One that is longer than the sound holds a block
 * twice: the host wrote it, but its answer got lost.
 */
export async function saveSpokenSound(sound: Blob, sessionId: string): Promise<unknown> {
  const streamed = await finalizeDictationStream(sessionId);
  if (streamed && streamed.bytes === sound.size) return streamed;
  return saveDictationAudioBlob(sound, sessionId);
}
