/** Sends a recording up part by part, from where an earlier attempt got to, and lets the server cut it into pieces. */
import { ApiError } from '@quenvarlis/api-client';
import { MEDIA_PART_BYTES } from '@/domain/size-limits';
import { rememberMediaSize } from '@/foundation/cloud/backend/media-sizes';
import type { TranscriptionCheckpoint } from './checkpoint';
import type { GuardedTranscribeClient } from './guarded-client';
import type { PreparedMedia } from './local-media';

interface UploadOptions {
  readonly client: GuardedTranscribeClient;
  /** An earlier attempt may have sent some of it. */
  readonly isResumed: boolean;
  /** Hears of each part that the server has, and gets to store it. */
  readonly keep: (checkpoint: TranscriptionCheckpoint) => Promise<void>;
  readonly onUpload: (done: number, total: number) => void;
  readonly onActivity?: () => void;
}

/** Ends once the number of pieces is known. */
export async function uploadJobAudio(
  media: PreparedMedia,
  begun: TranscriptionCheckpoint,
  { client, isResumed, keep, onUpload, onActivity }: UploadOptions,
): Promise<TranscriptionCheckpoint> {
  const { jobId } = begun;
  const totalParts = Math.max(1, Math.ceil(media.originalBytes / MEDIA_PART_BYTES));
  let checkpoint = begun;
  const update = async (changes: Partial<TranscriptionCheckpoint>) => {
    checkpoint = { ...checkpoint, ...changes };
    await keep(checkpoint);
  };

  const sendFrom = async (first: number) => {
    for (let partIndex = first; partIndex < totalParts; partIndex += 1) {
      onUpload(partIndex, totalParts);
      const offset = partIndex * MEDIA_PART_BYTES;
      const length = Math.min(MEDIA_PART_BYTES, media.originalBytes - offset);
      const read = () => media.readOriginal(offset, length);
      const audioUrl = await client.uploadPart(jobId, { partIndex, totalParts }, read, onActivity);
      await update({ originalParts: partIndex + 1, ...(audioUrl && { audioUrl }) });
    }
    onUpload(totalParts, totalParts);
    await update({ originalComplete: true });
    if (checkpoint.audioUrl) rememberMediaSize(checkpoint.audioUrl, media.originalBytes);
  };

  if (isResumed) {
    // What it answered last may have been lost.
    const state = await client.getUploadState(jobId);
    await update({
      originalComplete: state.originalReady,
      originalParts: state.originalParts ?? checkpoint.originalParts,
      audioUrl: state.audioUrl ?? checkpoint.audioUrl,
      ...(state.totalChunks > 0 && { totalChunks: state.totalChunks }),
    });
  }
  if (!checkpoint.originalComplete) {
    const first = Math.min(checkpoint.originalParts ?? 0, totalParts - 1);
    try {
      await sendFrom(first);
    } catch (failure) {
      if (first === 0 || !isEarlierPartMissing(failure)) throw failure;
      await sendFrom(0);
    }
  }
  if (!checkpoint.totalChunks) await update({ totalChunks: await client.splitOriginal(jobId) });
  return checkpoint;
}

function isEarlierPartMissing(failure: unknown): boolean {
  return (
    failure instanceof ApiError &&
    failure.status === 409 &&
    /previous original audio part is missing/i.test(failure.message)
  );
}
