/**
 * How a job gets from its file or its link to its note.
 *
 *   queued ──► preparing ──► uploading ──► processing ──► finalizing ──► saving ──► completed
 *   openingLink ──► downloading ──► extracting ──► sending ──┘
 *       pressed "Pause", another recording begins, the window closes ──► paused ──► where it was
 *       the line is lost ──► failed, with `connectionLostAt` ──► where it was, by itself
 *       the text is there and finds no place ──► failed, with `failedStage` "delivery" ──► finalizing
 *       anything else ──► failed ──► where it was
 *
 * One file is transcribed at a time; links and saved sound are, and texts are delivered beside it. The window that works on a job, or
 * has it wait for its turn, holds its lock.
 */
import { ApiError } from '@quenvarlis/api-client';
import { isVideoMedia } from '@/domain/media-kinds';
import {
  fileProvenance,
  makeTranscriptId,
  provenanceTitle,
  urlProvenance,
} from '@/domain/sound/transcription-provenance';
import { followAccount, ownerCheck } from '@/foundation/account/account-action';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { api } from '@/foundation/cloud/api/api';
import { abortableDelay } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { errorSummaryLine, isTransientFailure, PersonFacingError } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { classifyTranscriptionFailure, transcriptionFailureMessage } from '@/foundation/failures/transcription-failure';
import {
  type ActivityAudioSource,
  consolidateTakeRecording,
  type RecoveryRecording,
} from '@/recordings/audio/backup/recovery-recordings';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { noteTranscriptionQualityWarning } from '@/workspace/processes/quality-notices';
import { useBackgroundProcessingStore } from '../../inline-processing/background-store';
import { translateNow } from '../../translate';
import { deliverTranscript } from '../delivery/deliver-transcript';
import { checkTranscriptionLink, linkLabel } from '../links/check-link';
import { type LinkJobOptions, transcribeLinkJob } from '../links/link-job';
import { linkFailure, tellOfLink } from '../links/link-notices';
import { JobEndedError, type TranscribedFile } from '../media/cloud-route';
import { fileIdentity } from '../media/file-identity';
import { transcribeFileJob } from '../media/file-job';
import { fileForLocalSource, localSourceForFile } from '../media/local-media';
import { sttExecutionEvent } from '../media/local-stt';
import {
  canCancel,
  canPause,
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
import { textOfKeptSound } from './kept-sound';
import { reportTranscriptionRetry } from './retry-report';

export interface NewTranscription extends TranscriptionCaptureOptions {
  /** Of a process that shows the job already. */
  readonly processId?: string;
  /** The text goes there; without one, into a new note. */
  readonly destination?: TranscriptionDestination;
  /** For a new note. */
  readonly folderId?: string | null;
}

const MOST_LOOKS = 10;
const LOOK_MS = 100;

export function jobRuns({ set }: TranscriptionPorts, { find, add, change, remove, written }: JobBook) {
  /** Files that the person picked in this window, by the ids of their jobs: the host may not have them yet. */
  const files = new Map<string, File>();
  /** What is being transcribed, by the id of the job. */
  const running = new Map<string, Run>();
  /** What this window is busy with, by the id of the job. */
  const busy = new Map<string, Promise<void>>();
  /** What ends the waiting of a file for its turn, by the id of the job. */
  const waiting = new Map<string, () => void>();

  const hold = async (id: string, run: () => Promise<void>): Promise<void> => {
    const isOurs = followAccount();
    const lock = jobLock(getAccountLocalOwner(), id);
    await busy.get(id);
    const ended = withJobLock(lock, async () => {
      if (isOurs()) await run();
    }).finally(() => {
      if (busy.get(id) === ended) busy.delete(id);
    });
    busy.set(id, ended);
    await ended;
  };

  const fileAtWork = () => [...running].find(([, { isFile }]) => isFile)?.[0];
  const interrupt = (id: string): void => {
    running.get(id)?.end.abort();
    waiting.get(id)?.();
    leave(id);
  };
  const leave = (id: string): void => {
    if (running.delete(id)) set({ loading: fileAtWork() !== undefined });
  };

  const pause = (id: string): void => {
    interrupt(id);
    change(id, { status: 'paused', stage: 'paused' });
  };

  /** False when the file was paused or given up while it waited. */
  const waitFor = async (id: string, other: Promise<void> | undefined): Promise<boolean> => {
    const isLeft = new Promise<void>((end) => waiting.set(id, end));
    await Promise.race([isLeft, Promise.allSettled([other])]);
    waiting.delete(id);
    return find(id)?.status === 'pending';
  };

  /** `before`: the file that is to be transcribed first. */
  const startFile = async (file: File, options: NewTranscription, before?: Promise<void>): Promise<void> => {
    const id = `local-${crypto.randomUUID()}`;
    files.set(id, file);
    await hold(id, async () => {
      const job = { ...newJob(id, options), filename: file.name, provenance: fileProvenance(file) };
      if (before) {
        add({ ...job, status: 'pending', stage: 'queued' });
        // The window may close before its turn comes. What can't be kept says so then.
        keepSource(id, file).catch(() => undefined);
        let isWaiting = await waitFor(id, before);
        for (let other = fileAtWork(); isWaiting && other !== undefined; other = fileAtWork()) {
          isWaiting = await waitFor(id, busy.get(other));
        }
        if (!isWaiting) return;
        change(id, { status: 'processing', stage: 'preparing' });
      } else {
        add({ ...job, stage: 'preparing' });
      }
      await work(id);
    });
  };

  const startLink = async (link: string, options: NewTranscription): Promise<void> => {
    const originalUrl = checkTranscriptionLink(link);
    const id = `url-${crypto.randomUUID()}`;
    const provenance = urlProvenance(originalUrl);
    await hold(id, () => {
      add({ ...newJob(id, options), stage: 'openingLink', filename: linkLabel(originalUrl), originalUrl, provenance });
      return work(id);
    });
  };

  const work = async (id: string): Promise<void> => {
    const isHeard = find(id)?.result !== undefined || (await transcribe(id));
    if (isHeard) await deliverTranscript(id, { find, change, written });
    const { recoverySource, deliveryCompleted } = find(id) ?? {};
    if (recoverySource?.recording && deliveryCompleted) await tellHostOfText(recoverySource.recording);
  };

  /** False when it was paused, given up, or failed. */
  const transcribe = async (id: string): Promise<boolean> => {
    const { originalUrl, recoverySource } = find(id) ?? {};
    const isFile = originalUrl === undefined && recoverySource === undefined;
    const other = isFile ? fileAtWork() : undefined;
    if (other !== undefined) pause(other);
    const end = new AbortController();
    running.set(id, { end, isFile });
    set({ loading: fileAtWork() !== undefined, error: null });
    const isOurs = followAccount();
    const checkOwner = ownerCheck(end.signal);
    try {
      await listen(id, end.signal, checkOwner);
      return true;
    } catch (failure) {
      // Whoever ended it has said what became of it.
      if (!end.signal.aborted && isOurs()) fail(id, failure);
      return false;
    } finally {
      if (running.get(id)?.end === end) leave(id);
    }
  };

  const listen = async (id: string, signal: AbortSignal, checkOwner: () => void): Promise<void> => {
    const job = find(id);
    if (!job) return;
    // What is paused may go on for a moment.
    const update = (changes: Partial<TranscriptionJob>) => {
      if (!signal.aborted) change(id, changes);
    };
    const processId = processIdOf(job);
    const options: HeardOptions = {
      capture: job.captureOptions ?? { diarization: false },
      jobKey: transcriptionJobKey(processId, job.jobKeyRound),
      startedAt: job.startedAt,
      checkpoint: job.checkpoint,
      sourceId: job.localSource?.id,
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
      onRetry: (report) => reportTranscriptionRetry(processId, report, () => jobStageLabelKey(find(id) ?? job)),
    };
    const { text, segments, audioUrl, qualityWarning } = await transcribeSourceOf(job, options, update);
    checkOwner();
    noteTranscriptionQualityWarning(processId, qualityWarning);
    change(id, { stage: 'finalizing', result: { text, segments }, ...(audioUrl && { audioUrl }) });
  };

  const transcribeSourceOf = (
    job: TranscriptionJob,
    options: HeardOptions,
    update: (changes: Partial<TranscriptionJob>) => void,
  ): Promise<TranscribedFile> => {
    const { originalUrl, recoverySource } = job;
    if (recoverySource) return transcribeKeptSound(recoverySource, job, options);
    if (originalUrl !== undefined) return transcribeLinkOf(job, originalUrl, options);
    return transcribeFileOf(job, options, update);
  };

  const transcribeFileOf = async (
    job: TranscriptionJob,
    options: HeardOptions,
    update: (changes: Partial<TranscriptionJob>) => void,
  ): Promise<TranscribedFile> => {
    const { id, localSource, checkpoint } = job;
    const file = files.get(id) ?? (localSource && fileForLocalSource(localSource));
    if (!file) throw new PersonFacingError(translateNow('transcribe.fileNotKept'));
    if (!checkpoint) change(id, { stage: isVideoMedia(file.name, file.type) ? 'extracting' : 'preparing' });
    // Also when the job is paused meanwhile: after a restart the host's copy is all there is.
    if (!localSource) keepSource(id, file).catch(() => undefined);
    return transcribeFileJob(file, {
      ...options,
      onPrepareProgress: (preparedShare) => update({ preparedShare }),
      onExecution: (execution, audioSeconds, fallback) =>
        useProcessesStore
          .getState()
          .appendEvent(processIdOf(job), sttExecutionEvent({ stage: 'stt', execution, audioSeconds, fallback })),
    });
  };

  const transcribeLinkOf = (
    job: TranscriptionJob,
    originalUrl: string,
    options: HeardOptions,
  ): Promise<TranscribedFile> => {
    const { id, localSource: source, provenance } = job;
    tellOfLink('transcribe.notifyStarted', originalUrl);
    return transcribeLinkJob(originalUrl, {
      ...options,
      ...(source && { source }),
      async onSource(localSource, remoteTitle) {
        options.checkOwner();
        const resolvedAt = new Date().toISOString();
        const found = {
          remoteTitle,
          resolvedAt,
          capturedAt: provenance?.captured_at,
          availability: 'available',
        } as const;
        const opened = urlProvenance(originalUrl, found);
        const filename = provenanceTitle(opened, linkLabel(originalUrl));
        change(id, { localSource, filename, provenance: opened });
        useProcessesStore.getState().updateDock(processIdOf(job), { label: filename });
        await written();
      },
    });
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
    const context = job.originalUrl ? 'transcription.url' : 'transcription.createJob';
    if (isLineLost) logErrorOnly(context, failure);
    else reportError(context, failure, { message: job.originalUrl ? linkFailure(job.originalUrl, message) : message });
  };

  const cancel = (id: string): void => {
    const job = find(id);
    if (!job || !canCancel(job)) return;
    interrupt(id);
    files.delete(id);
    change(id, { status: 'canceled', stage: 'canceled', endedAt: Date.now() });
    if (job.originalUrl) tellOfLink('transcribe.notifyCancelled', job.originalUrl);
    void closeServerJob(job);
  };

  return {
    /** Ends with the job. What fails is told by the job and its process. */
    createJob: (file: File, options: NewTranscription): Promise<void> => startFile(file, options),
    /** The same for what a link leads to. A link that is refused makes no job, and throws. */
    createLinkJob: startLink,
    /** The same for several, whose jobs are there at once. Each file waits for the one before it. */
    async createJobs(sources: readonly (readonly [source: File | string, options: NewTranscription])[]): Promise<void> {
      let before: Promise<void> | undefined;
      const jobs = sources.map(([source, options]) => {
        if (typeof source === 'string') return startLink(source, options);
        before = startFile(source, options, before);
        return before;
      });
      await Promise.all(jobs);
    },

    /** The same for sound that was kept when it should have become text. `filename` is what the person reads of it. */
    async createRecordingJob(
      recoverySource: ActivityAudioSource,
      filename: string,
      options: NewTranscription,
    ): Promise<void> {
      const id = `recording-${crypto.randomUUID()}`;
      const source = { recoverySource, recoveryRequestId: crypto.randomUUID() };
      await hold(id, () => {
        add({ ...newJob(id, options), ...source, stage: 'processing', filename });
        return work(id);
      });
    },

    pauseJob(id: string): void {
      const job = find(id);
      if (!job || (job.status !== 'pending' && job.status !== 'processing')) return;
      const stage = resolveTranscriptionJobStage(job);
      if (stage === 'finalizing' || stage === 'saving') return;
      if (stage === 'uploading' || !canPause(job)) {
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

    isTranscribing: () => fileAtWork() !== undefined || waiting.size > 0,
    /** For a change of account. */
    stopAll(): void {
      for (const { end } of running.values()) end.abort();
      for (const end of waiting.values()) end();
      running.clear();
      files.clear();
    },
  };
}

/**
 * Does nothing when another window works on the job. One that only looks whether somebody does is soon done. Looks are counted, and no
 * time: a page that stands still for a second would take its own time-out for another window.
 */
async function withJobLock(lock: string, run: () => Promise<void>): Promise<void> {
  for (let looks = 0; looks < MOST_LOOKS; looks += 1) {
    const isOurs = await navigator.locks.request(lock, { ifAvailable: true }, async (free) => {
      if (free) await run();
      return free !== null;
    });
    if (isOurs) return;
    await abortableDelay(undefined, LOOK_MS);
  }
}

async function transcribeKeptSound(
  source: ActivityAudioSource,
  { recoveryRequestId: requestId }: TranscriptionJob,
  { signal, checkpoint, onCheckpoint }: HeardOptions,
): Promise<TranscribedFile> {
  const text = await textOfKeptSound(source, { signal, requestId, checkpoint, onCheckpoint });
  const audioUrl = source.recording ? null : source.audioUrl;
  return { text, segments: [], audioUrl, execution: 'cloud' };
}

async function tellHostOfText(recording: RecoveryRecording): Promise<void> {
  try {
    await consolidateTakeRecording(recording);
  } catch (failure) {
    reportError('activity.recordings.processed', failure);
  }
}

/** What a file and a link have in common. */
type HeardOptions = Omit<LinkJobOptions, 'onSource' | 'source'>;

interface Run {
  readonly end: AbortController;
  readonly isFile: boolean;
}

function newJob(id: string, options: NewTranscription): Omit<TranscriptionJob, 'filename'> {
  const { processId, destination, folderId = null, language, diarization, expectedSpeakers } = options;
  return {
    id,
    processId: processId ?? id,
    status: 'processing',
    total_chunks: 0,
    processed_chunks: 0,
    captureOptions: {
      diarization,
      ...(language && language !== 'auto' && { language }),
      ...(expectedSpeakers !== undefined && { expectedSpeakers }),
    },
    ...(destination && { destination }),
    inlineCapture: processId !== undefined && useBackgroundProcessingStore.getState().entries.has(processId),
    documentId: destination?.kind === 'note' ? destination.id : null,
    folderId,
    blockId: makeTranscriptId(id),
    startedAt: Date.now(),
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
