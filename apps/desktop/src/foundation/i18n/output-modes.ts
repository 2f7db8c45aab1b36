/** How dictated and live text is given out: as it was spoken, translated, or both one below the other. */
import { normalizeLanguageTag } from './codes';

export type OutputMode = 'original' | 'translated' | 'bilingual';
export type DictationOutputMode = Exclude<OutputMode, 'original'>;

export function normalizeDictationOutputMode(value: unknown): DictationOutputMode {
  return value === 'bilingual' ? 'bilingual' : 'translated';
}

export function effectiveOutputMode(enabled: boolean, mode: OutputMode): OutputMode {
  if (!enabled) return 'original';
  return mode === 'original' ? 'translated' : mode;
}

export interface TranslateSettings {
  readonly translateEnabled: boolean;
  /** A language tag, empty while translation is off. */
  readonly translateTo: string;
  readonly liveOutputMode: OutputMode;
}

interface StoredOutputSettings extends Partial<TranslateSettings> {
  readonly dictationOutputLanguage?: string | null;
  readonly dictationOutputMode?: OutputMode;
}

/** The dictation fields decide, null included; records from before they existed have only the translate fields. */
export function translateSettingsOf(settings: StoredOutputSettings): TranslateSettings {
  const { dictationOutputLanguage, translateEnabled, translateTo } = settings;
  const older = translateEnabled ? translateTo : null;
  const target = normalizeLanguageTag(dictationOutputLanguage === undefined ? older : dictationOutputLanguage);
  const mode = settings.dictationOutputMode ?? settings.liveOutputMode ?? 'original';
  return {
    translateEnabled: target !== null,
    translateTo: target ?? '',
    liveOutputMode: effectiveOutputMode(target !== null, mode),
  };
}

const BILINGUAL_RULE = `\n\n${'-'.repeat(40)}\n\n`;

/** Joins a text and its translation as the mode wants. If one is missing, the other stands alone. */
export function combineOutputText(original: string, translated: string, mode: OutputMode): string {
  const spoken = original.trim();
  const translation = translated.trim();
  if (!spoken || !translation) return spoken || translation;
  if (mode === 'bilingual') return spoken + BILINGUAL_RULE + translation;
  return mode === 'translated' ? translation : spoken;
}
