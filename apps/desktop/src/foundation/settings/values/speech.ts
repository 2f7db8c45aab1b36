/** Read-aloud and dictation: languages, voice, output and the words that dictation should know. */
import { oneOf, trimmedText } from '@/domain/unknown-value';
import type { OutputMode } from '@/foundation/i18n/output-modes';

const TTS_LANGUAGES = ['en', 'es', 'fr', 'de', 'pt', 'it', 'ja', 'ko', 'zh'];

/** A language that can be read aloud, or "auto". */
export function normalizeTtsLanguage(value: unknown): string {
  const [language = ''] = trimmedText(value).toLowerCase().split('-', 1);
  return oneOf(TTS_LANGUAGES, language, 'auto');
}

export function normalizeTtsVoice(value: unknown): string {
  const voice = trimmedText(value);
  return voice === '' || voice.toLowerCase() === 'auto' ? 'auto' : voice;
}

export function normalizeLiveOutputMode(value: unknown): OutputMode {
  return oneOf(['original', 'translated', 'bilingual'], value, 'original');
}

export type WidgetTranslatorMode = 'translate' | 'teacher' | 'teacher-quick';

export function normalizeWidgetTranslatorMode(value: unknown): WidgetTranslatorMode {
  return oneOf(['translate', 'teacher', 'teacher-quick'], value, 'translate');
}

export const DICTATION_VOCABULARY_MAX_CHARS = 600;

/** The person's vocabulary as a request carries it; without words it carries none. */
export function normalizeDictationVocabulary(value: unknown): string | undefined {
  const words = typeof value === 'string' ? value.slice(0, DICTATION_VOCABULARY_MAX_CHARS).trim() : '';
  return words || undefined;
}
