/** What the person last chose when a file was transcribed. */
import { fieldsOf } from '@/domain/unknown-value';

export interface TranscribeChoice {
  readonly language: string;
  /** Speakers are told apart. Only holds once the person has answered that question. */
  readonly diarization: boolean;
}

export function normalizeTranscribeChoice(value: unknown): TranscribeChoice | null {
  const { language, diarization, speakersAsked } = fieldsOf(value);
  if (typeof language !== 'string' || language === '' || typeof diarization !== 'boolean') return null;
  return { language, diarization: diarization && speakersAsked === true };
}
