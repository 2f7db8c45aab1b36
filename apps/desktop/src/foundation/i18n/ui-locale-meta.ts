/** All languages that the interface can have, whether or not this build holds their texts. The build reads this list, too. */
export interface UiLocaleMeta {
  readonly code: string;
  /**
   * Each language is named in itself, so that people can find theirs whatever language is shown.
   */
  readonly nativeName: string;
  /**
   * A country, not a language: `uk` has `ua`, and `ar` has `sa`.
   */
  readonly flag: string;
  /**
   * Kept apart from `code` because the two can differ: `zh-Hans` has `zh-CN`.
   */
  readonly intl: string;
  readonly dir: 'ltr' | 'rtl';
}

/**
 * `as const` keeps the codes as literals, from which `UiLocale` is made; `satisfies` checks the
 * entries without widening them to `string`.
 */
export const UI_LOCALE_META = [
  { code: 'en', nativeName: 'English', flag: 'us', intl: 'en-US', dir: 'ltr' },
  { code: 'es', nativeName: 'Español', flag: 'es', intl: 'es-ES', dir: 'ltr' },
  { code: 'it', nativeName: 'Italiano', flag: 'it', intl: 'it-IT', dir: 'ltr' },
  { code: 'pt-BR', nativeName: 'Português (Brasil)', flag: 'br', intl: 'pt-BR', dir: 'ltr' },
  { code: 'de', nativeName: 'Deutsch', flag: 'de', intl: 'de-DE', dir: 'ltr' },
  { code: 'fr', nativeName: 'Français', flag: 'fr', intl: 'fr-FR', dir: 'ltr' },
  { code: 'id', nativeName: 'Bahasa Indonesia', flag: 'id', intl: 'id-ID', dir: 'ltr' },
  { code: 'tr', nativeName: 'Türkçe', flag: 'tr', intl: 'tr-TR', dir: 'ltr' },
  { code: 'uk', nativeName: 'Українська', flag: 'ua', intl: 'uk-UA', dir: 'ltr' },
  { code: 'ru', nativeName: 'Русский', flag: 'ru', intl: 'ru-RU', dir: 'ltr' },
  { code: 'ko', nativeName: '한국어', flag: 'kr', intl: 'ko-KR', dir: 'ltr' },
  { code: 'zh-Hans', nativeName: '简体中文', flag: 'cn', intl: 'zh-CN', dir: 'ltr' },
  { code: 'ar', nativeName: 'العربية', flag: 'sa', intl: 'ar', dir: 'rtl' },
] as const satisfies readonly UiLocaleMeta[];

/**
 * A language added to the list joins this type by itself.
 */
export type UiLocale = (typeof UI_LOCALE_META)[number]['code'];
