/**
 * The transcription calls of the REST API for one job. What fails for a reason that passes is sent again, nothing goes out for a
 * job that was given up or belongs to another account, and a late answer for one is dropped.
 */
import type { FormOptions } from '@quenvarlis/api-client';
import { fieldsOf, numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { type RetryOptions, transientRetry } from '@/foundation/failures/transient-retry';

export interface JobPorts {
  readonly signal?: AbortSignal;
  readonly onRetry?: RetryOptions['onRetry'];
  /** Throws once the job was given up, or somebody else has signed in. */
  readonly checkOwner: () => void;
  /** Throws where nothing may leave this computer. Asked right before each request that brings work to the server. */
  readonly beforeCloud?: () => Promise<void>;
}

const CALL_MS = 60_000;
/** The server cuts a recording, or transcribes a few pieces of it. */
const WORK_MS = 900_000;
const UPLOAD_IDLE_MS = 90_000;

export interface ServerJob {
  readonly id: string;
  readonly status: string;
  readonly processedChunks: number | undefined;
  readonly audioUrl: string | null;
}

export interface UploadState {
  readonly totalChunks: number;
  readonly originalReady: boolean;
  readonly originalParts: number | undefined;
  readonly audioUrl: string | null;
}

export type GuardedTranscribeClient = ReturnType<typeof guardedTranscribeClient>;

export function guardedTranscribeClient({ signal, onRetry, checkOwner, beforeCloud }: JobPorts) {
  const call = async (request: () => Promise<unknown>): Promise<UnknownRecord> => {
    const attempt = async () => {
      checkOwner();
      const answer = await request();
      checkOwner();
      return fieldsOf(answer);
    };
    return transientRetry(attempt, { signal, onRetry });
  };
  const beforeSend = async () => {
    checkOwner();
    await beforeCloud?.();
    checkOwner();
  };
  const usual = { signal, timeoutMs: CALL_MS };
  const work = { signal, timeoutMs: WORK_MS, beforeSend };
  const { transcribe } = api;

  const getUploadState = async (jobId: string): Promise<UploadState> => {
    const state = await call(() => transcribe.getUploadState(jobId, 0, usual));
    return {
      totalChunks: numberFrom(state['total_chunks']) ?? 0,
      originalReady: state['original_ready'] === true,
      originalParts: numberFrom(state['original_parts']),
      audioUrl: textOrNull(state['audio_url']),
    };
  };

  return {
    getUploadState,
    getJob: async (jobId: string) => serverJob(await call(() => transcribe.getJob(jobId, usual))),
    /** Sent again with the same `client_job_key`, one job is made. */
    createJob: async (body: UnknownRecord & { readonly client_job_key: string }) =>
      serverJob(await call(() => transcribe.createJob(body, { ...usual, beforeSend }))),
    /** Gives the address of the recording, once all of it is there. `read` is asked for the bytes only if they are needed. */
    async uploadPart(
      jobId: string,
      { partIndex, totalParts }: { readonly partIndex: number; readonly totalParts: number },
      read: () => Promise<Blob>,
      onActivity?: () => void,
    ): Promise<string | null> {
      let isRepeated = false;
      const answer = await call(async () => {
        if (isRepeated) {
          // The answer may have been lost, and not the part.
          const state = fieldsOf(await transcribe.getUploadState(jobId, 0, usual));
          if (state['original_ready'] === true || Number(state['original_parts']) > partIndex) return state;
        }
        isRepeated = true;
        const audio = await read();
        const options: FormOptions = {
          signal,
          beforeSend,
          onActivity,
          timeoutMs: CALL_MS + Math.ceil(audio.size / 16),
          idleTimeoutMs: UPLOAD_IDLE_MS,
        };
        const part = { partIndex, totalParts, audio, filename: 'audio.m4a' };
        return transcribe.uploadOriginalAudioPart(jobId, part, options);
      });
      return textOrNull(answer['audio_url']);
    },
    /** Gives the number of pieces. */
    splitOriginal: async (jobId: string) =>
      numberFrom((await call(() => transcribe.splitOriginal(jobId, work)))['total_chunks']) ?? 0,
    /** Lets the server transcribe the next pieces. */
    run: async (jobId: string) => serverJob(await call(() => transcribe.run(jobId, { max_chunks: 3 }, work)), jobId),
    getResult: (jobId: string) => call(() => transcribe.getResult(jobId, usual)),
  };
}

function serverJob(answer: UnknownRecord, jobId = ''): ServerJob {
  const id = textOrNull(answer['id']) ?? jobId;
  if (!id) throw new Error('The server named no job.');
  return {
    id,
    status: String(answer['status']),
    processedChunks: numberFrom(answer['processed_chunks']),
    audioUrl: textOrNull(answer['audio_url']),
  };
}
