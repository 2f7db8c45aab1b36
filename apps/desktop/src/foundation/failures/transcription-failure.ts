/**
 * Why a transcription failed, and what people read about it. A failed job says more than other requests: whether its
 * text can still be fetched, and whether the server has the job at all.
 */
import { ApiError, ApiNetworkError } from '@quenvarlis/api-client';
import { currentUiLocale, t } from '@/foundation/i18n/translate';
import { isBusyAnswer, isNetworkFailure, PersonFacingError, personFacingMessage } from './person-facing';
import { plainText } from './technical-text';

export interface TranscriptionFailure {
  readonly kind: 'audio_quota' | 'storage' | 'diarization_config' | 'result_expired' | 'connection' | 'generic';
  readonly message: string;
  /** The step at which the server failed. */
  readonly stage?: string;
  /** The server no longer has the job. */
  readonly jobGone: boolean;
}

/** The first that fits. Only the failure itself is looked at, not what caused it. */
export function classifyTranscriptionFailure(failure: unknown): TranscriptionFailure {
  const refused = failure instanceof ApiError ? failure : undefined;
  const status = refused?.status ?? 0;
  const code = refused?.code.toUpperCase() ?? '';
  const text = plainText(failure).trim();
  const detail = text.replace(/^api error \d+:\s*/i, '') || text;
  const says = (...words: string[]) => words.some((word) => text.toLowerCase().includes(word));
  const found = (kind: TranscriptionFailure['kind'], message: string, jobGone = false): TranscriptionFailure => {
    return { kind, message, stage: refused?.stage, jobGone };
  };

  if (code === 'AUDIO_QUOTA_REACHED') return found('audio_quota', detail);
  if (says('insufficient_storage', 'no space', 'disk full', 'storage quota')) return found('storage', NO_SPACE);
  if (says('assemblyai_api_key', 'deepgram_api_key', 'diarization is enabled but deepgram')) {
    return found('diarization_config', NO_SPEAKERS);
  }
  if (status === 410 && code === 'TRANSCRIBE_RESULT_EXPIRED') return found('result_expired', TEXT_GONE);
  if (status === 404 && code === 'TRANSCRIBE_JOB_NOT_FOUND') return found('result_expired', JOB_GONE, true);
  if (code === 'TRANSCRIBE_JOB_EXPIRED' || (status === 410 && !code)) {
    return found('result_expired', text || JOB_GONE, true);
  }
  if (status === 429) return found('generic', 'HTTP 429: rate limit. Retry shortly.');
  if (failure instanceof ApiNetworkError || (refused && isBusyAnswer(refused))) {
    return found('connection', text || 'Connection lost');
  }
  if (says('failed to fetch', 'networkerror')) return found('generic', UNREACHABLE);
  return found('generic', detail || 'Transcription failed');
}

const NO_SPACE = 'No storage space available. Free up space (or storage quota) and try again.';
const NO_SPEAKERS = 'Speaker separation is not configured on the server. Try again without it or contact support.';
const TEXT_GONE = 'The finished text is no longer on the server. Retry to transcribe the saved audio again.';
const JOB_GONE = 'This transcription is no longer on the server. Retry to transcribe the saved audio again.';
const UNREACHABLE = 'Cannot reach the transcription API. Check backend URL/CORS (localhost vs 127.0.0.1) and retry.';

export function transcriptionFailureMessage(failure: unknown, language: string = currentUiLocale()): string {
  const { kind, message, jobGone } = classifyTranscriptionFailure(failure);
  switch (kind) {
    case 'audio_quota':
      return message;
    case 'storage':
      return t('errors.transcription.storage', language);
    case 'diarization_config':
      return t('errors.transcription.diarizationConfig', language);
    case 'connection':
      return t('errors.transcription.connectionLost', language);
    case 'result_expired':
      return t(jobGone ? 'errors.transcription.jobGone' : 'errors.transcription.resultExpired', language);
    case 'generic':
      if (failure instanceof PersonFacingError) return failure.message;
      // The message about an unreachable server is for engineers.
      return personFacingMessage(isNetworkFailure(failure) ? failure : message, language);
  }
}

/** For a transcription without a job of its own: whether the server lost it, and nothing more. */
export function friendlyTranscriptionError(
  failure: unknown,
  language: string = currentUiLocale(),
  status?: number,
): string {
  const gone = status === 404 || /job not found|\b404\b/i.test(plainText(failure));
  return t(gone ? 'errors.transcription.jobNotFound' : 'errors.transcription.generic', language);
}
