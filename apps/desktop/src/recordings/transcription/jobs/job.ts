/**
 * A recording that is to become text, from the file or the link to the note. The record is stored for each account, so its field names never
 * change. A job keeps its id for life; the one that the server gave stands in its checkpoint.
 */
import { clamp } from '@/domain/numbers';
import type { TranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import {
  stageFromJobStatus,
  type TranscriptionStage,
  transcriptionStageLabelKey,
  type TranscriptionStatus,
} from '@/domain/sound/transcription-stages';
import type { ActivityAudioSource } from '@/recordings/audio/backup/recovery-recordings';
import type { TranscriptSegment } from '@/text/transcript/turns';
import type { TranscriptionCheckpoint } from '../media/checkpoint';
import type { LocalMediaSource } from '../media/local-media';

/** Times are in milliseconds since the epoch. */
export interface TranscriptionJob {
  readonly id: string;
  /** In the list of processes, and at the job's block in a note. */
  readonly processId?: string;
  readonly status: TranscriptionStatus;
  readonly stage?: TranscriptionStage;
  readonly total_chunks: number;
  readonly processed_chunks: number;
  readonly uploadedChunks?: number;
  readonly uploadTotalChunks?: number;
  /** From 0 to 1: how much of the file the host has prepared. */
  readonly preparedShare?: number;
  /** Of a link, the title of what it leads to. */
  readonly filename: string;
  /** Of a link. It may carry access tokens, so nobody reads it. */
  readonly originalUrl?: string;
  /** The host's copy of the file, from which the job can go on. */
  readonly localSource?: LocalMediaSource;
  /** In place of a file: sound that was kept when it should have become text. */
  readonly recoverySource?: ActivityAudioSource;
  /** Under which its text is asked for, however often. */
  readonly recoveryRequestId?: string;
  /** Names the file by what is in it. */
  readonly fileSample?: string;
  readonly checkpoint?: TranscriptionCheckpoint;
  /** Grows whenever the job has to begin anew on the server. */
  readonly jobKeyRound?: number;
  readonly captureOptions?: TranscriptionCaptureOptions;
  readonly destination?: TranscriptionDestination;
  /** A block in the destination stands for the job. */
  readonly inlineCapture: boolean;
  /** The note that is to get the transcript, and later the one that has it. */
  readonly documentId: string | null;
  /** For a new note. */
  readonly folderId: string | null;
  /** Of the transcript's section. */
  readonly blockId: string;
  readonly provenance?: TranscriptionProvenance;
  readonly audioUrl?: string;
  /** What was heard, until it is delivered. */
  readonly result?: TranscriptionResult;
  /** For people, with a code in brackets. */
  readonly error?: string | null;
  /** "delivery" when the text is there but couldn't be put into its place. */
  readonly failedStage?: string;
  readonly connectionLostAt?: number;
  /** The server no longer has the job or its text. */
  readonly serverExpired?: boolean;
  /** Was running when its page closed. */
  readonly resumeAfterRestart?: boolean;
  readonly pausedSince?: number;
  readonly deliveryCompleted?: boolean;
  /** The page closed during the delivery, so nobody knows whether the note has the text. */
  readonly deliveryRetryPending?: boolean;
  /** The transcript goes to the end of the note when its place is gone. */
  readonly endIfSlotLost?: boolean;
  readonly startedAt: number;
  readonly endedAt?: number;
}

export interface TranscriptionCaptureOptions {
  /** Missing where it is to be found out. */
  readonly language?: string;
  readonly diarization: boolean;
  readonly expectedSpeakers?: number;
}

export const DESTINATION_KINDS = ['note', 'task', 'lead', 'newNote'] as const;

export interface TranscriptionDestination {
  readonly kind: (typeof DESTINATION_KINDS)[number];
  readonly id: string;
}

export interface TranscriptionResult {
  readonly text: string;
  readonly segments: readonly TranscriptSegment[];
}

export const processIdOf = ({ processId, id }: TranscriptionJob): string => processId ?? id;

/** The note in which the transcript belongs; null for a new one, and for what is no note. */
export function targetNoteOf({ destination, documentId }: TranscriptionJob): string | null {
  if (destination) return destination.kind === 'note' ? destination.id : null;
  return documentId;
}

export function resolveTranscriptionJobStage({ stage, status }: TranscriptionJob): TranscriptionStage {
  return stage ?? stageFromJobStatus(status);
}

export function jobStageLabelKey(job: TranscriptionJob) {
  return transcriptionStageLabelKey(resolveTranscriptionJobStage(job));
}

/** A link on its way to the server can't wait: the host would have to download it anew. */
export function canPause({ originalUrl, checkpoint, status }: TranscriptionJob): boolean {
  const isAtWork = status === 'pending' || status === 'processing';
  return isAtWork && (originalUrl === undefined || checkpoint?.totalChunks !== undefined);
}

/** A text that is being written into its note can't be held back any more. */
export function canCancel({ status, stage }: TranscriptionJob): boolean {
  const hasEnded = status === 'completed' || status === 'canceled';
  return !hasEnded && (status !== 'processing' || stage !== 'saving');
}

interface JobProgress {
  readonly done: number;
  readonly total: number;
}

export function resolveTranscriptionJobProgress(job: TranscriptionJob): JobProgress {
  const stage = resolveTranscriptionJobStage(job);
  if ((stage === 'preparing' || stage === 'extracting') && job.preparedShare !== undefined) {
    return { done: Math.round(clamp(job.preparedShare, 0, 1) * 100), total: 100 };
  }
  const isUploading = stage === 'uploading';
  const total = Math.max(0, (isUploading ? job.uploadTotalChunks : undefined) ?? job.total_chunks);
  return { done: clamp((isUploading ? job.uploadedChunks : job.processed_chunks) ?? 0, 0, total), total };
}

// On the server

/** The key by which the server knows a job that is started twice. */
export function transcriptionJobKey(id: string, round = 0): string {
  const key = `job-${id.replace(/[^\w-]/g, '-')}`;
  return round > 0 ? `${key.slice(0, 90)}-r${round}` : key.slice(0, 100);
}

/** For a job that has to begin anew there. */
export function resetServerJobFields({ jobKeyRound = 0 }: TranscriptionJob): Partial<TranscriptionJob> {
  return {
    checkpoint: undefined,
    failedStage: undefined,
    connectionLostAt: undefined,
    processed_chunks: 0,
    jobKeyRound: jobKeyRound + 1,
  };
}
