/**
 * Lets the server transcribe a recording. Each step that it has confirmed is kept in a checkpoint, so a job that was broken off
 * goes on from there.
 */
import { ApiError } from '@quenvarlis/api-client';
import { listOf, type UnknownRecord } from '@/domain/unknown-value';
import { abortableDelay } from '@/foundation/failures/abort';
import type { TranscriptSegment } from '@/text/transcript/turns';
import { type TranscriptionQualityCode, transcriptionQualityCode } from '@/workspace/processes/quality-notices';
import type { TranscriptionCaptureOptions } from '../jobs/job';
import type { TranscriptionCheckpoint } from './checkpoint';
import { uploadJobAudio } from './cloud-upload';
import { guardedTranscribeClient, type JobPorts, type ServerJob } from './guarded-client';
import { completeLocalSourceJob, type PreparedMedia } from './local-media';

export interface TranscribedFile {
  readonly text: string;
  readonly segments: readonly TranscriptSegment[];
  readonly audioUrl: string | null;
  readonly execution: 'cloud' | 'local';
  readonly qualityWarning?: TranscriptionQualityCode;
}

export interface RouteOptions extends JobPorts {
  readonly capture: TranscriptionCaptureOptions;
  /** By it the server knows a job again that is started twice. */
  readonly jobKey: string;
  readonly startedAt: number;
  readonly checkpoint?: TranscriptionCheckpoint;
  /** The host's copy of the recording, where it has one. */
  readonly sourceId?: string;
  /** Ends once the checkpoint is stored, or can't be. */
  readonly onCheckpoint: (checkpoint: TranscriptionCheckpoint) => Promise<void>;
  readonly onStage: (stage: 'uploading' | 'processing', done: number, total: number) => void;
  readonly onActivity?: () => void;
}

const IDLE_STEP_MS = 2_000;
const JOBS_KEPT_MS = 30 * 24 * 60 * 60 * 1_000;

/** `prepare` is asked for the recording only where the server lacks some of it. */
export async function transcribeFileInCloud(
  prepare: () => Promise<PreparedMedia>,
  fallback: boolean,
  options: RouteOptions,
): Promise<TranscribedFile> {
  const { capture, jobKey, checkpoint: resumed, onCheckpoint, onStage, onActivity, signal } = options;
  const client = guardedTranscribeClient(options);
  const known = resumed && (await jobOf(resumed, client.getJob, options.startedAt));
  // What can't be read never becomes a job.
  const media = known?.status === 'completed' || resumed?.totalChunks ? undefined : await prepare();
  const job = known ?? (await client.createJob(newJob(capture, jobKey)));
  let checkpoint: TranscriptionCheckpoint = {
    createdAt: Date.now(),
    ...resumed,
    jobId: job.id,
    execution: 'cloud',
    fallback,
  };
  await onCheckpoint(checkpoint);

  let { status, processedChunks: done = 0 } = job;
  if (media && status !== 'completed') {
    await media.bindJob(job.id);
    const onUpload = (sent: number, parts: number) => onStage('uploading', sent, parts);
    const upload = { client, isResumed: known !== undefined, keep: onCheckpoint, onUpload, onActivity };
    checkpoint = await uploadJobAudio(media, checkpoint, upload);
  }
  const total = checkpoint.totalChunks ?? 0;
  // A job that failed before gets another chance.
  let mayRun = known !== undefined && status !== 'completed';
  while (mayRun || status === 'processing' || status === 'pending') {
    mayRun = false;
    onStage('processing', done, total);
    const step = await client.run(job.id);
    onActivity?.();
    const isOver = step.status !== 'processing' && step.status !== 'pending';
    if (!isOver && (step.processedChunks ?? 0) <= done) await abortableDelay(signal, IDLE_STEP_MS);
    done = step.processedChunks ?? done;
    ({ status } = step);
  }
  if (status !== 'completed') throw new JobEndedError(status, known !== undefined);
  const result = await client.getResult(job.id);
  await completeLocalSourceJob(media?.sourceId ?? options.sourceId, job.id);
  return { ...readResult(result), audioUrl: checkpoint.audioUrl ?? job.audioUrl, execution: 'cloud' };
}

/** The server gave the job up. One that it had given up before isn't worth another try there. */
export class JobEndedError extends Error {
  override readonly name = 'JobEndedError';

  constructor(
    status: string,
    readonly wasTriedAgain: boolean,
  ) {
    super(`Transcription ended with status '${status}'`);
  }
}

function newJob({ language, diarization, expectedSpeakers }: TranscriptionCaptureOptions, jobKey: string) {
  return {
    total_chunks: 0,
    chunks_from_original: true,
    client_job_key: jobKey,
    ...(language && { language }),
    enable_diarization: diarization,
    ...(diarization && expectedSpeakers !== undefined && { expected_speakers: expectedSpeakers }),
  };
}

/** The server forgets jobs after a while, and doesn't always say so. */
async function jobOf(
  { jobId, createdAt }: TranscriptionCheckpoint,
  getJob: (jobId: string) => Promise<ServerJob>,
  startedAt: number,
): Promise<ServerJob> {
  try {
    return await getJob(jobId);
  } catch (failure) {
    const isUnknown = failure instanceof ApiError && failure.status === 404 && failure.code === '';
    if (!isUnknown || Date.now() - (startedAt || createdAt || 0) < JOBS_KEPT_MS) throw failure;
    throw new ApiError(410, 'The transcription job left the server after 30 days', 'TRANSCRIBE_JOB_EXPIRED');
  }
}

function readResult({ text, segments, quality_warning: warning }: UnknownRecord) {
  const qualityWarning = transcriptionQualityCode(warning);
  return {
    text: typeof text === 'string' ? text : '',
    segments: listOf(segments) as readonly TranscriptSegment[],
    ...(qualityWarning && { qualityWarning }),
  };
}
