/*
 * Pins how a failed transcription is sorted into a kind and which text people then read. One table
 * sends each failure through the classifier and through the message function, which classifies it
 * again, so kind, jobGone and wording are checked together. Failures shown in the server's own
 * words, and transcriptions without a job, are checked apart from it.
 */
import { ApiError, ApiNetworkError } from '@quenvarlis/api-client';
import { expect, test } from 'vitest';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { t } from '@/foundation/i18n/translate';
import {
  type TranscriptionFailure,
  classifyTranscriptionFailure,
  friendlyTranscriptionError,
  transcriptionFailureMessage,
} from './transcription-failure';

test('a failed transcription says what became of its job', () => {
  // Used twice below: bare it is a generic network failure, inside an ApiNetworkError a lost
  // connection, because the classifier doesn't look at causes.
  const offline = new TypeError('Failed to fetch');
  const cases: [failure: unknown, kind: TranscriptionFailure['kind'], key: TextKey, jobGone?: boolean][] = [
    [new ApiError(507, 'insufficient_storage'), 'storage', 'errors.transcription.storage'],
    [new ApiError(500, 'DEEPGRAM_API_KEY missing'), 'diarization_config', 'errors.transcription.diarizationConfig'],
    [new ApiError(410, 'gone', 'TRANSCRIBE_RESULT_EXPIRED'), 'result_expired', 'errors.transcription.resultExpired'],
    [new ApiError(404, 'no', 'TRANSCRIBE_JOB_NOT_FOUND'), 'result_expired', 'errors.transcription.jobGone', true],
    [new ApiError(410, ''), 'result_expired', 'errors.transcription.jobGone', true],
    [new ApiError(504, 'late'), 'connection', 'errors.transcription.connectionLost'],
    [new ApiNetworkError('POST', '/v1/x', offline), 'connection', 'errors.transcription.connectionLost'],
    [new ApiError(429, 'slow down'), 'generic', 'errors.rateLimit'],
    [offline, 'generic', 'errors.network'],
  ];
  for (const [failure, kind, key, jobGone = false] of cases) {
    // Soft, so that one wrong row doesn't hide the rows after it; the failure's text tells which
    // row it was.
    expect.soft(classifyTranscriptionFailure(failure), String(failure)).toMatchObject({ kind, jobGone });
    expect.soft(transcriptionFailureMessage(failure, 'es'), String(failure)).toBe(t(key, 'es'));
  }
  // A used-up quota has no translation here: the server's sentence must come through word for
  // word, and its stage with it.
  const usedUp = new ApiError(402, 'Your 5 hours are used up.', 'AUDIO_QUOTA_REACHED', 'admission');
  expect(classifyTranscriptionFailure(usedUp)).toMatchObject({ kind: 'audio_quota', stage: 'admission' });
  expect(transcriptionFailureMessage(usedUp)).toBe('Your 5 hours are used up.');
  expect(transcriptionFailureMessage(new ApiError(400, 'Nobody speaks in it'))).toBe('Nobody speaks in it');
});

test('a transcription that the server lost is told from one that failed', () => {
  // "4040 bytes" must not count as a 404, hence the word boundaries in the pattern; undefined has
  // no text and falls to the general message.
  const told = [new Error('HTTP 404'), 'Job not found', new Error('4040 bytes'), undefined].map((failure) =>
    friendlyTranscriptionError(failure, 'en'),
  );
  const lost = t('errors.transcription.jobNotFound');
  const failed = t('errors.transcription.generic');
  expect(told).toEqual([lost, lost, failed, failed]);
  // The status alone is enough, though the text says nothing of a lost job.
  expect(friendlyTranscriptionError(new Error('no'), 'en', 404)).toBe(lost);
});
