/** The language of the first screen, before any store exists: read from the stored settings, else from the system. */
import { loadSettingsFromStorage } from '@/foundation/settings/persistence';
import { loadUiLocale } from './locale-files';
import { type UiLanguageChoice, applyDocumentLocale, resolveUiLanguage } from './locales';

export function initialUiLanguage(): UiLanguageChoice {
  return resolveUiLanguage(loadSettingsFromStorage()['uiLanguage']);
}

/** Await this before the first render, and no text changes its language in front of the person. */
export async function prepareUiLocale(locale: string = initialUiLanguage().uiLanguage): Promise<void> {
  applyDocumentLocale(locale);
  await loadUiLocale(locale);
}
