/**
 * The languages of the interface, and the choice of one from what the system prefers. Only a language that has texts
 * is supported: English and Spanish always, the others where the build holds their locale file.
 */
import { LOCALE_FILE_URLS } from './locale-file-urls';
import { UI_LOCALE_META, type UiLocale, type UiLocaleMeta } from './ui-locale-meta';

export const SUPPORTED_UI_LOCALES: readonly UiLocale[] = UI_LOCALE_META.map(({ code }) => code).filter(
  (code) => code === 'en' || code === 'es' || LOCALE_FILE_URLS.has(code),
);

export function isUiLocale(value: unknown): value is UiLocale {
  return (SUPPORTED_UI_LOCALES as readonly unknown[]).includes(value);
}

/** The language tag for dates, numbers and plural rules. */
export function intlLocale(locale: string): string {
  return localeMeta(locale)?.intl ?? 'en-US';
}

/** Where the web site keeps its pages in this language: "/pt-br", or "" for its first one. For the app's links to it. */
export function webLocalePrefix(locale: string): string {
  const translated = locale !== 'en' && locale !== 'ar' && localeMeta(locale) !== undefined;
  return translated ? `/${locale.toLowerCase()}` : '';
}

/** Sets the page's language and writing direction; without a page it does nothing. */
export function applyDocumentLocale(locale: string): void {
  if (typeof document === 'undefined') return;
  const root = document.documentElement;
  const lang = intlLocale(locale);
  const dir = localeMeta(locale)?.dir ?? 'ltr';
  if (root.lang !== lang) root.lang = lang;
  if (root.dir !== dir) root.dir = dir;
}

export interface UiLanguageChoice {
  readonly uiLanguage: UiLocale;
  readonly uiLanguageFollowsSystem: boolean;
}

/** The stored language while it is supported, otherwise that of the system. */
export function resolveUiLanguage(stored: unknown, languages?: readonly string[]): UiLanguageChoice {
  return isUiLocale(stored)
    ? { uiLanguage: stored, uiLanguageFollowsSystem: false }
    : { uiLanguage: systemUiLocale(languages), uiLanguageFollowsSystem: true };
}

/** The first of the person's languages that the interface speaks, otherwise English. */
export function systemUiLocale(languages: readonly string[] = systemLanguages()): UiLocale {
  return languages.map(uiLocaleOfTag).find(isUiLocale) ?? 'en';
}

function uiLocaleOfTag(tag: string): string | undefined {
  const [primary, ...rest] = tag.trim().replaceAll('_', '-').toLowerCase().split('-');
  if (primary === 'pt') return 'pt-BR';
  if (primary !== 'zh') return primary;
  // Readers of traditional characters are not given simplified ones.
  return rest.some((subtag) => ['hant', 'tw', 'hk', 'mo'].includes(subtag)) ? undefined : 'zh-Hans';
}

function systemLanguages(): readonly string[] {
  if (typeof navigator === 'undefined') return [];
  return navigator.languages ?? [navigator.language].filter(Boolean);
}

function localeMeta(locale: string): UiLocaleMeta | undefined {
  return UI_LOCALE_META.find(({ code }) => code === locale);
}
