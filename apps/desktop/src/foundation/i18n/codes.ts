/**
 * Language codes as people type them, browsers report them and services return them. A base code ("pt") names a
 * language, a tag ("pt-br") may name a regional form of it; the two are compared through their base code.
 */

/** The targets that the app offers by itself, from the language of its interface. */
const TRANSLATE_TARGET_LANGUAGES = ['es', 'en', 'fr', 'de', 'pt', 'it', 'ja', 'zh', 'ru', 'ko', 'nl', 'pl'];
const SCREEN_TRANSLATOR_TARGETS = ['es', 'en', 'fr', 'de', 'pt', 'it', 'ja', 'zh'];

export const TRANSLATION_LANGUAGES = [
  { code: 'ar', label: 'العربية' },
  { code: 'bg', label: 'Български' },
  { code: 'cs', label: 'Čeština' },
  { code: 'da', label: 'Dansk' },
  { code: 'de', label: 'Deutsch' },
  { code: 'el', label: 'Ελληνικά' },
  { code: 'en', label: 'English' },
  { code: 'es', label: 'Español' },
  { code: 'et', label: 'Eesti' },
  { code: 'fi', label: 'Suomi' },
  { code: 'fr', label: 'Français' },
  { code: 'he', label: 'עברית' },
  { code: 'hu', label: 'Magyar' },
  { code: 'id', label: 'Bahasa Indonesia' },
  { code: 'it', label: 'Italiano' },
  { code: 'ja', label: '日本語' },
  { code: 'ko', label: '한국어' },
  { code: 'lt', label: 'Lietuvių' },
  { code: 'lv', label: 'Latviešu' },
  { code: 'nb', label: 'Norsk' },
  { code: 'nl', label: 'Nederlands' },
  { code: 'pl', label: 'Polski' },
  { code: 'pt-br', label: 'Português do Brasil' },
  { code: 'pt-pt', label: 'Português de Portugal' },
  { code: 'ro', label: 'Română' },
  { code: 'ru', label: 'Русский' },
  { code: 'sk', label: 'Slovenčina' },
  { code: 'sl', label: 'Slovenščina' },
  { code: 'sv', label: 'Svenska' },
  { code: 'tr', label: 'Türkçe' },
  { code: 'uk', label: 'Українська' },
  { code: 'vi', label: 'Tiếng Việt' },
  { code: 'zh-hans', label: '简体中文' },
  { code: 'zh-hant', label: '繁體中文' },
] as const;

export function translationLanguageLabel(code: string): string {
  const wanted = code.toLowerCase();
  return TRANSLATION_LANGUAGES.find((language) => language.code === wanted)?.label ?? code.toUpperCase();
}

/** The language of a code from the settings; every form of Chinese is "zh". */
export function languageBase(code: unknown): string | null {
  if (typeof code !== 'string') return null;
  const lower = code.trim().toLowerCase();
  return lower.startsWith('zh') ? 'zh' : lower.split('-', 1)[0] || null;
}

export function translateTargetForUi(uiLanguage: string): string {
  const base = languageBase(uiLanguage);
  return base && TRANSLATE_TARGET_LANGUAGES.includes(base) ? base : 'en';
}

export function languageOrUiDefault(code: unknown, uiLanguage: string): string {
  return languageBase(code) ?? translateTargetForUi(uiLanguage);
}

export function screenTranslatorTarget(code: string): string {
  return SCREEN_TRANSLATOR_TARGETS.includes(code) ? code : 'en';
}

/** Older and narrower codes that services still use. */
const LANGUAGE_ALIASES = new Map([
  ['no', 'nb'],
  ['nn', 'nb'],
  ['iw', 'he'],
  ['in', 'id'],
]);

/** The language of a code from a browser or a service, for comparing; empty when there is none. */
export function baseLanguageCode(code: string | null | undefined): string {
  const [base = ''] = (code ?? '').trim().toLowerCase().split(/[-_]/, 1);
  return LANGUAGE_ALIASES.get(base) ?? base;
}

/** "auto" names no language, so it is the same as none, itself included. */
export function sameBaseLanguage(a: string | null | undefined, b: string | null | undefined): boolean {
  const base = baseLanguageCode(a);
  return base !== '' && base !== 'auto' && base === baseLanguageCode(b);
}

/** A well-formed tag in lower case, or null. */
export function normalizeLanguageTag(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const tag = value.trim().toLowerCase();
  return /^[a-z]{2,3}(?:-[a-z0-9]{2,8})*$/.test(tag) ? tag : null;
}
