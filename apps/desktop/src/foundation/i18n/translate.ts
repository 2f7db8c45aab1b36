/**
 * Texts for people, by key. Components take theirs from `useT`, which follows the chosen language; everything else
 * calls `translateNow`. The settings store tells the language through `registerUiLanguage`, so nothing here imports it.
 */
import type { Hotkeys } from '@/foundation/shortcuts/bindings';
import { fillShortcutHint } from '@/foundation/shortcuts/hints';
import { dictionaries } from './dictionaries';
import type { TextKey } from './dictionary-parts';
import { type Dictionary, generatedDictionary } from './locale-files';
import { intlLocale, isUiLocale } from './locales';
import type { UiLocale } from './ui-locale-meta';

export type TextParams = Readonly<Record<string, string | number>>;

export function t(key: TextKey, locale: string = 'en', params?: TextParams): string {
  return translateAnyKey(key, locale, params);
}

/** The text in the language that is chosen now. */
export function translateNow(key: TextKey, params?: TextParams): string {
  return t(key, currentUiLocale(), params);
}

let readUiLanguage: () => unknown = () => 'en';

/** For the settings store, and for a page that begins without it: how to read the chosen language. */
export function registerUiLanguage(read: () => unknown): void {
  readUiLanguage = read;
}

export function currentUiLocale(): UiLocale {
  const chosen = readUiLanguage();
  return isUiLocale(chosen) ? chosen : 'en';
}

/** For keys that come as data and may not exist; such a key is shown itself. Keys known in code go through `t`. */
export function translateAnyKey(key: string, locale: string, params?: TextParams): string {
  return textFrom(dictionaryFor(locale), key, locale, params);
}

/** Texts that name a shortcut show the person's own where `hotkeys` are given, otherwise the default. */
export function textFrom(
  dictionary: Dictionary | undefined,
  key: string,
  locale: string,
  params?: TextParams,
  hotkeys?: Hotkeys,
): string {
  const text = pluralText(dictionary, key, locale, params) ?? dictionary?.get(key) ?? dictionaries.en.get(key) ?? key;
  return interpolate(fillShortcutHint(key, text, undefined, hotkeys), params);
}

export function dictionaryFor(locale: string): Dictionary | undefined {
  return locale === 'en' || locale === 'es' ? dictionaries[locale] : generatedDictionary(locale);
}

/** Fills "{name}" from the parameters; a name that they don't hold stays as written. */
export function interpolate(text: string, params?: TextParams): string {
  if (!params) return text;
  return text.replace(/\{(\w+)\}/g, (written, name: string) =>
    Object.hasOwn(params, name) ? String(params[name]) : written,
  );
}

/** Plural forms are taken from the language's own dictionary only: English forms would follow the wrong rules. */
function pluralText(dictionary: Dictionary | undefined, key: string, locale: string, params?: TextParams) {
  const count = [params?.['plural'], params?.['n'], params?.['count']].find((value) => typeof value === 'number');
  if (!dictionary || count === undefined) return undefined;
  return dictionary.get(`${key}#${pluralRules(locale).select(count)}`) || undefined;
}

const rulesByLocale = new Map<string, Intl.PluralRules>();

function pluralRules(locale: string): Intl.PluralRules {
  const known = rulesByLocale.get(locale);
  if (known) return known;
  const rules = new Intl.PluralRules(intlLocale(locale));
  rulesByLocale.set(locale, rules);
  return rules;
}
