/** What one microphone records of a dictation: in memory, and on the disk while it is spoken. */
import { plainText } from '@/foundation/failures/technical-text';
import { saveCaptureBackup } from '@/recordings/audio/backup/capture-backup';
import { addChunk } from '@/recordings/audio/backup/chunked-recorder';
import type { SavedCopy } from '@/recordings/audio/backup/saved-copy';
import type { SharedMicLease } from '@/recordings/audio/shared-microphone';
import { logDictationEvent } from '../dictation-log';
import { DICTATION_RECORDER_SLICE_MS, drainRecorderToBlob, startDictationRecorder } from '../recorder-drain';
import { discardRecoveryStream, streamDictationRecoveryChunk } from '../recovery-stream';

export interface TakePart {
  readonly stream: MediaStream;
  readonly recorder: MediaRecorder;
  readonly hasSound: () => boolean;
  /** Records the last word, and lets go of the microphone. Every call gives the same. */
  readonly end: () => Promise<RecordedPart>;
}

export interface RecordedPart {
  readonly audio: Blob;
  /** Null where the disk doesn't have it. */
  readonly saved: Promise<SavedCopy | null>;
}

interface PartEvents {
  readonly onStarted: () => void;
  /** The microphone stopped by itself. */
  readonly onLost: () => void;
}

export function recordPart(
  microphone: SharedMicLease,
  recoveryId: string,
  { onStarted, onLost }: PartEvents,
): TakePart {
  const { stream } = microphone;
  const blocks: Blob[] = [];
  const keep = (block: Blob) => {
    addChunk(blocks, block);
    streamDictationRecoveryChunk(block, recoveryId);
  };
  const recorder = startDictationRecorder(stream, keep, DICTATION_RECORDER_SLICE_MS, onStarted, recoveryId);
  const ending = new AbortController();
  const listen = { once: true, signal: ending.signal };
  for (const track of stream.getTracks()) track.addEventListener('ended', onLost, listen);
  recorder.addEventListener('stop', onLost, listen);

  const record = async (): Promise<RecordedPart> => {
    ending.abort();
    const audio = await drainRecorderToBlob(recorder, blocks);
    microphone.release();
    if (audio.size === 0) discardRecoveryStream(recoveryId);
    // Nobody who waits for a text has to wait for the disk.
    const saved = saveCaptureBackup(recorder).then(
      (copy) => copy ?? null,
      (failure: unknown) => {
        logDictationEvent('Dictation backup not on disk; uploading from memory', plainText(failure), 'error');
        return null;
      },
    );
    return { audio, saved };
  };
  let recorded: Promise<RecordedPart> | undefined;
  return { stream, recorder, hasSound: () => blocks.length > 0, end: () => (recorded ??= record()) };
}
