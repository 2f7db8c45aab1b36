/** The screen translator: its lens reads text on the screen and shows the translation over it. */
import { clamp, roundToTwentieth } from '@/domain/numbers';
import { booleanOr, fieldsOf, nonEmptyTextOr, numberFrom, oneOf } from '@/domain/unknown-value';

/** Field names as they are stored. */
export interface ScreenTranslatorSettings {
  readonly mode: 'static' | 'dynamic';
  /** Languages of the text recognition, three-letter codes joined by "+". */
  readonly source_lang: string;
  readonly target_lang: string;
  readonly refresh_ms: number;
  readonly lens_opacity: number;
  readonly show_outline: boolean;
}

export const DEFAULT_SCREEN_TRANSLATOR: ScreenTranslatorSettings = {
  mode: 'static',
  source_lang: 'eng+spa',
  target_lang: 'es',
  refresh_ms: 500,
  lens_opacity: 0.48,
  show_outline: true,
};

export function normalizeScreenTranslator(value: unknown, fallbackTarget = 'es'): ScreenTranslatorSettings {
  const stored = fieldsOf(value);
  const refresh = numberFrom(stored['refresh_ms']);
  const opacity = numberFrom(stored['lens_opacity']);
  const defaults = DEFAULT_SCREEN_TRANSLATOR;
  return {
    mode: oneOf(['static', 'dynamic'], stored['mode'], defaults.mode),
    source_lang: nonEmptyTextOr(stored['source_lang'], defaults.source_lang),
    target_lang: nonEmptyTextOr(stored['target_lang'], fallbackTarget),
    refresh_ms: refresh === undefined ? defaults.refresh_ms : clamp(Math.round(refresh / 100) * 100, 300, 5000),
    lens_opacity: opacity === undefined ? defaults.lens_opacity : clamp(roundToTwentieth(opacity), 0.25, 0.85),
    show_outline: booleanOr(stored['show_outline'], defaults.show_outline),
  };
}
