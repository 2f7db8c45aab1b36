/** Sound that the dictation service refuses, because it is too long or too large, becomes text as any other file does. */
import { transcribeFileInCloud } from '@/recordings/transcription/media/cloud-route';
import type { PreparedMedia } from '@/recordings/transcription/media/local-media';
import { apiErrorOf } from '@/foundation/failures/technical-text';

const DICTATION_SIZE_LIMIT_CODES: readonly string[] = ['DICTATION_LIMIT', 'DICTATION_AUDIO_TOO_LARGE'];

export function isTooLongForDictation(failure: unknown): boolean {
  return DICTATION_SIZE_LIMIT_CODES.includes(apiErrorOf(failure)?.code ?? '');
}

interface LongDictationPorts {
  readonly signal?: AbortSignal;
  readonly checkOwner: () => void;
  readonly beforeSend?: () => Promise<void>;
}

/** Transcribes a long dictation as a job of the cloud. Another try finds the same job again. */
export async function transcribeLongDictation(
  audio: Blob,
  requestId: string,
  { signal, checkOwner, beforeSend }: LongDictationPorts,
): Promise<string> {
  const { text } = await transcribeFileInCloud(async () => inMemory(audio), false, {
    capture: { diarization: false },
    jobKey: `dictation-${requestId.replace(/:retry-\d+$/, '').replace(/[^\w-]/g, '-')}`.slice(0, 100),
    startedAt: Date.now(),
    signal,
    checkOwner,
    beforeCloud: beforeSend,
    // Whoever waits for the text is gone with the page.
    onCheckpoint: async () => undefined,
    onStage: () => undefined,
  });
  return text;
}

/** Prepares sound that is in memory, so that no host needs to keep it. */
function inMemory(audio: Blob): PreparedMedia {
  return {
    sourceId: '',
    leaseId: undefined,
    pieces: [],
    originalBytes: audio.size,
    bindJob: async () => undefined,
    readOriginal: async (offset, length) => audio.slice(offset, offset + length, audio.type),
    release: async () => undefined,
  };
}
