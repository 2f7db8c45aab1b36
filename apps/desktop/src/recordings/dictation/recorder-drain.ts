/**
 * Records a dictation and ends the recording so that its last word is in it: people stop while they still speak, and a recorder gives
 * its last block only when it is asked.
 */
import { plainText } from '@/foundation/failures/technical-text';
import { captureBackupStopped, prepareCaptureBackup } from '@/recordings/audio/backup/capture-backup';
import { addChunk, startChunkedRecorder } from '@/recordings/audio/backup/chunked-recorder';
import { logDictationEvent } from './dictation-log';
import { saveSpokenSound } from './recovery-stream';

/** How often a dictation's recorder gives a block. */
export const DICTATION_RECORDER_SLICE_MS = 250;
/** How long a recorder goes on after the person stopped. */
const RECORDER_STOP_GRACE_MS = 350;
const RECORDER_REQUEST_DATA_TIMEOUT_MS = 750;

type StartedBy = 'start' | 'first-chunk';

/** Starts the recorder. With a recovery session, all that was said is on the disk once it has stopped. */
export function startDictationRecorder(
  stream: MediaStream,
  onChunk: (chunk: Blob) => void,
  timesliceMs: number,
  onStarted?: (by: StartedBy) => void,
  recoverySessionId?: string,
): MediaRecorder {
  const chunks: Blob[] = [];
  let hasStarted = false;
  const tellStarted = (by: StartedBy) => {
    if (hasStarted) return;
    hasStarted = true;
    // The caller has the recorder by then.
    queueMicrotask(() => onStarted?.(by));
  };
  const keep = (chunk: Blob) => {
    tellStarted('first-chunk');
    addChunk(chunks, chunk);
    onChunk(chunk);
  };
  const recorder = startChunkedRecorder(stream, keep, timesliceMs, { onStart: () => tellStarted('start') });
  if (recoverySessionId) {
    prepareCaptureBackup(recorder, chunks, recoverySessionId, (sound) => saveSpokenSound(sound, recoverySessionId));
  }
  return recorder;
}

/** Ends with the next block, when there is none in time, or at once where none can come. */
async function requestRecorderData(recorder: MediaRecorder, timeoutMs: number): Promise<void> {
  if (recorder.state === 'inactive') return;
  const over = new AbortController();
  await new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, timeoutMs);
    over.signal.addEventListener('abort', () => clearTimeout(timer));
    recorder.addEventListener('dataavailable', () => resolve(), { signal: over.signal });
    try {
      recorder.requestData();
    } catch {
      resolve();
    }
  });
  over.abort();
}

interface DrainTimes {
  readonly graceMs?: number;
  readonly requestDataTimeoutMs?: number;
}

export async function drainAndStopRecorder(
  recorder: MediaRecorder,
  { graceMs = RECORDER_STOP_GRACE_MS, requestDataTimeoutMs = RECORDER_REQUEST_DATA_TIMEOUT_MS }: DrainTimes = {},
): Promise<void> {
  const isRecording = () => recorder.state !== 'inactive';
  if (isRecording() && graceMs > 0) await new Promise((resolve) => setTimeout(resolve, graceMs));
  await requestRecorderData(recorder, requestDataTimeoutMs);
  // It may have stopped by itself, and its last block may still be on the way.
  if (!isRecording()) return captureBackupStopped(recorder);
  const hasStopped = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }));
  recorder.stop();
  await hasStopped;
}

/** All that was said, also where the recorder fails at the end. `blocks` is the list to which the caller adds what it gives, with `addChunk`. */
export async function drainRecorderToBlob(
  recorder: MediaRecorder,
  blocks: readonly Blob[],
  times?: DrainTimes,
): Promise<Blob> {
  try {
    await drainAndStopRecorder(recorder, times);
  } catch (failure) {
    logDictationEvent('Recorder drain failed, preserving available audio', plainText(failure), 'error');
  }
  // A block may come right after the stop.
  await new Promise((resolve) => setTimeout(resolve));
  return new Blob([...blocks], { type: recorder.mimeType || 'audio/webm' });
}
