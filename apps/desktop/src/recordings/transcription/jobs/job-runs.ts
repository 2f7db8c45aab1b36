/**
 * How a job gets from its file to its note.
 *
 *   preparing ──► uploading ──► processing ──► finalizing ──► saving ──► completed
 *       pressed "Pause", another recording begins, the window closes ──► paused ──► where it was
 *       the line is lost ──► failed, with `connectionLostAt` ──► where it was, by itself
 *       the text is there and finds no place ──► failed, with `failedStage` "delivery" ──► finalizing
 *       anything else ──► failed ──► where it was
 *
 * One recording is transcribed at a time; texts are delivered beside it. The window that works on a job holds its lock.
 */
import { abortError, ApiError } from '@quenvarlis/api-client';
import { isVideoMedia } from '@/domain/media-kinds';
import { fileProvenance, makeTranscriptId } from '@/domain/transcription-provenance';
import { fieldsOf } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { api } from '@/foundation/cloud/api/api';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { errorSummaryLine, isTransientFailure, PersonFacingError } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { classifyTranscriptionFailure, transcriptionFailureMessage } from '@/foundation/failures/transcription-failure';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { noteTranscriptionQualityWarning } from '@/workspace/processes/quality-notices';
import { useBackgroundProcessingStore } from '../../inline-processing/background-store';
import { translateNow } from '../../translate';
import { deliverTranscript } from '../delivery/deliver-transcript';
import { JobEndedError } from '../media/cloud-route';
import { fileIdentity } from '../media/file-identity';
import { transcribeFileJob } from '../media/file-job';
import { fileForLocalSource, localSourceForFile } from '../media/local-media';
import { sttExecutionEvent } from '../media/local-stt';
import {
  jobStageLabelKey,
  processIdOf,
  resetServerJobFields,
  resolveTranscriptionJobStage,
  type TranscriptionCaptureOptions,
  type TranscriptionDestination,
  type TranscriptionJob,
  transcriptionJobKey,
} from './job';
import { type JobBook, jobLock, type TranscriptionPorts } from './job-book';
import { reportTranscriptionRetry } from './retry-report';

export interface NewTranscription extends TranscriptionCaptureOptions {
  /** Of a process that shows the job already. */
  readonly processId?: string;
  /** The text goes there; without one, into a new note. */
  readonly destination?: TranscriptionDestination;
  /** For a new note. */
  readonly folderId?: string | null;
}

const LOCK_MS = 1_000;

export function jobRuns({ set }: TranscriptionPorts, { find, add, change, remove, written }: JobBook) {
  /** Files that the person picked in this window, by the ids of their jobs: the host may not have them yet. */
  const files = new Map<string, File>();
  /** The recording that is being transcribed. */
  let current: { readonly id: string; readonly end: AbortController } | null = null;
  /** What this window is busy with, by the id of the job. */
  const busy = new Map<string, Promise<void>>();

  /** Does nothing when another window works on the job. One that only looks whether somebody does is soon done. */
  const hold = async (id: string, run: () => Promise<void>): Promise<void> => {
    const isOurs = followAccount();
    const lock = jobLock(getAccountLocalOwner(), id);
    await busy.get(id);
    const held = navigator.locks.request(lock, { signal: AbortSignal.timeout(LOCK_MS) }, async () => {
      if (isOurs()) await run();
    });
    const ended = held
      .catch((failure: unknown) => {
        if (fieldsOf(failure)['name'] !== 'TimeoutError') throw failure;
      })
      .finally(() => {
        if (busy.get(id) === ended) busy.delete(id);
      });
    busy.set(id, ended);
    await ended;
  };

  const interrupt = (id: string): void => {
    if (current?.id !== id) return;
    current.end.abort();
    current = null;
    set({ loading: false });
  };

  const pause = (id: string): void => {
    interrupt(id);
    change(id, { status: 'paused', stage: 'paused' });
  };

  const work = async (id: string): Promise<void> => {
    const isHeard = find(id)?.result !== undefined || (await transcribe(id));
    if (isHeard) await deliverTranscript(id, { find, change, written });
  };

  /** False when it was paused, given up, or failed. */
  const transcribe = async (id: string): Promise<boolean> => {
    if (current) pause(current.id);
    const end = new AbortController();
    current = { id, end };
    set({ loading: true, error: null });
    const isOurs = followAccount();
    const checkOwner = () => {
      if (end.signal.aborted || !isOurs()) throw abortError();
    };
    try {
      await listen(id, end.signal, checkOwner);
      return true;
    } catch (failure) {
      // Whoever ended it has said what became of it.
      if (!end.signal.aborted && isOurs()) fail(id, failure);
      return false;
    } finally {
      if (current?.end === end) {
        current = null;
        set({ loading: false });
      }
    }
  };

  const listen = async (id: string, signal: AbortSignal, checkOwner: () => void): Promise<void> => {
    const job = find(id);
    const file = files.get(id) ?? (job?.localSource && fileForLocalSource(job.localSource));
    if (!job || !file) throw new PersonFacingError(translateNow('transcribe.fileNotKept'));
    if (!job.checkpoint) change(id, { stage: isVideoMedia(file.name, file.type) ? 'extracting' : 'preparing' });
    // Also when the job is paused meanwhile: after a restart the host's copy is all there is.
    if (!job.localSource) keepSource(id, file).catch(() => undefined);

    // What is paused may go on for a moment.
    const update = (changes: Partial<TranscriptionJob>) => {
      if (!signal.aborted) change(id, changes);
    };
    const processId = processIdOf(job);
    const { text, segments, audioUrl, qualityWarning } = await transcribeFileJob(file, {
      capture: job.captureOptions ?? { diarization: false },
      jobKey: transcriptionJobKey(processId, job.jobKeyRound),
      startedAt: job.startedAt,
      checkpoint: job.checkpoint,
      signal,
      checkOwner,
      async onCheckpoint(checkpoint) {
        checkOwner();
        change(id, { checkpoint });
        await written();
      },
      onStage(stage, done, total) {
        const uploaded = { uploadedChunks: done, uploadTotalChunks: total };
        update({ stage, ...(stage === 'uploading' ? uploaded : { processed_chunks: done, total_chunks: total }) });
      },
      onPrepareProgress: (preparedShare) => update({ preparedShare }),
      onExecution: (execution, audioSeconds, fallback) =>
        useProcessesStore
          .getState()
          .appendEvent(processId, sttExecutionEvent({ stage: 'stt', execution, audioSeconds, fallback })),
      onRetry: (report) => reportTranscriptionRetry(processId, report, () => jobStageLabelKey(find(id) ?? job)),
    });
    checkOwner();
    noteTranscriptionQualityWarning(processId, qualityWarning);
    change(id, { stage: 'finalizing', result: { text, segments }, ...(audioUrl && { audioUrl }) });
  };

  const keepSource = async (id: string, file: File): Promise<void> => {
    const [localSource, { sample }] = await Promise.all([localSourceForFile(file), fileIdentity(file)]);
    files.delete(id);
    change(id, { localSource, ...(sample && { fileSample: sample }) });
  };

  const fail = (id: string, failure: unknown): void => {
    const job = find(id);
    if (!job) return;
    const { kind } = classifyTranscriptionFailure(failure);
    const message = transcriptionFailureMessage(failure);
    const isExpired = kind === 'result_expired';
    const startsOver = isExpired || (failure instanceof JobEndedError && failure.wasTriedAgain);
    const isLineLost = kind === 'connection';
    change(id, {
      ...(startsOver && resetServerJobFields(job)),
      status: 'failed',
      stage: 'failed',
      error: errorSummaryLine(failure, message),
      serverExpired: isExpired || undefined,
      connectionLostAt: isLineLost ? (job.connectionLostAt ?? Date.now()) : undefined,
    });
    set({ error: message });
    if (isLineLost) logErrorOnly('transcription.createJob', failure);
    else reportError('transcription.createJob', failure, { message });
  };

  const cancel = (id: string): void => {
    const job = find(id);
    if (!job || job.status === 'completed') return;
    interrupt(id);
    files.delete(id);
    change(id, { status: 'canceled', stage: 'canceled', endedAt: Date.now() });
    void closeServerJob(job);
  };

  return {
    /** Ends with the job. What fails is told by the job and its process. */
    async createJob(file: File, options: NewTranscription): Promise<void> {
      const { processId, destination, folderId = null, language, diarization, expectedSpeakers } = options;
      const id = `local-${crypto.randomUUID()}`;
      const isAwaited = processId !== undefined && useBackgroundProcessingStore.getState().entries.has(processId);
      files.set(id, file);
      await hold(id, () => {
        add({
          id,
          processId: processId ?? id,
          status: 'processing',
          stage: 'preparing',
          total_chunks: 0,
          processed_chunks: 0,
          filename: file.name,
          captureOptions: {
            diarization,
            ...(language && language !== 'auto' && { language }),
            ...(expectedSpeakers !== undefined && { expectedSpeakers }),
          },
          ...(destination && { destination }),
          inlineCapture: isAwaited,
          documentId: destination?.kind === 'note' ? destination.id : null,
          folderId,
          blockId: makeTranscriptId(id),
          provenance: fileProvenance(file),
          startedAt: Date.now(),
        });
        return work(id);
      });
    },

    pauseJob(id: string): void {
      const job = find(id);
      if (!job || (job.status !== 'pending' && job.status !== 'processing')) return;
      const stage = resolveTranscriptionJobStage(job);
      if (stage === 'finalizing' || stage === 'saving') return;
      if (stage === 'uploading') {
        const message = translateNow('transcribe.pauseWaitUpload');
        useNotificationsStore.getState().push({ message, context: 'transcription.pause' }, 'warning');
        return;
      }
      pause(id);
    },

    /** Goes on with what was paused or has failed, from where it was. */
    async resumeJob(id: string): Promise<void> {
      await hold(id, async () => {
        // Another window may have ended it a moment ago.
        await written();
        const job = find(id);
        if (!job || job.status === 'completed' || job.status === 'canceled') return;
        change(id, {
          ...GOING_ON,
          status: 'processing',
          stage: job.result ? 'finalizing' : 'processing',
          ...(job.serverExpired && { startedAt: Date.now() }),
        });
        await work(id);
      });
    },

    cancelJob: cancel,
    /** Forgets a job, and the text that it may still hold. */
    dismissJob(id: string): void {
      cancel(id);
      remove(id);
    },

    isTranscribing: () => current !== null,
    /** For a change of account. */
    stopAll(): void {
      current?.end.abort();
      current = null;
      files.clear();
    },
  };
}

/** What no longer holds of a job that goes on. */
const GOING_ON: Partial<TranscriptionJob> = {
  error: null,
  pausedSince: undefined,
  resumeAfterRestart: undefined,
  failedStage: undefined,
  deliveryRetryPending: undefined,
  serverExpired: undefined,
};

/** Lets the server forget a job that nobody wants any more. */
async function closeServerJob({ checkpoint, result, status }: TranscriptionJob): Promise<void> {
  if (!checkpoint || checkpoint.execution === 'local' || result || status === 'completed') return;
  try {
    await api.transcribe.deleteJob(checkpoint.jobId);
  } catch (failure) {
    const isGone = failure instanceof ApiError && (failure.status === 404 || failure.status === 409);
    if (!isGone && !isTransientFailure(failure)) reportError('transcription.closeServerJob', failure);
  }
}
