/** What people read about a process that failed. */
import { stripProcessErrorCode } from '@/domain/processes/process-failure';
import {
  isInterruptedOnCloseError,
  isStalledProcessError,
  PROCESS_DICTATION_KEPT_SENTINEL,
  PROCESS_DICTATION_NOT_STARTED_SENTINEL,
  PROCESS_FORCE_ENDED_SENTINEL,
} from '@/domain/processes/process-record';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';

/** These say no more than that it failed. */
const EMPTY_PHRASES = ['editor.processing.failed', 'transcribe.failed'] as const;

/**
 * Works from the most specific answer to the least: first the sentinels and recognised codes, then
 * the error's own words, then a general phrase. The sentinel checks need the raw value, so they
 * stand before the code is stripped.
 */
export function processErrorText(
  error: string | null,
  translate: (key: TextKey) => string,
  forTranscription = true,
): string {
  if (error === PROCESS_DICTATION_KEPT_SENTINEL) return translate('processes.dictationKept');
  if (isInterruptedOnCloseError(error)) return translate('processes.interruptedOnClose');
  if (isStalledProcessError(error)) return translate('processes.stalledNoSignal');
  if (error === PROCESS_FORCE_ENDED_SENTINEL) return translate('processes.forceEndedByUser');
  if (error === PROCESS_DICTATION_NOT_STARTED_SENTINEL) return translate('processes.dictationDidNotStart');

  const text = stripProcessErrorCode(error);
  // A stored phrase counts as empty both as a key and in words, so 'transcribe.failed' and “The
  // transcription failed” each lead to the general text. Words stored in another language than
  // translate gives don't match and are shown as they are.
  const isEmpty = text === '' || EMPTY_PHRASES.some((key) => text === key || text === translate(key));
  if (!isEmpty) return text;
  return translate(forTranscription ? 'errors.transcription.generic' : 'editor.processing.failed');
}
