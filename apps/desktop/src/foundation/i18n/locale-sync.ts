/** Keeps the page's language and texts with the chosen one, for as long as it runs. */
import { plainText } from '@/foundation/failures/technical-text';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { loadUiLocale } from './locale-files';
import { applyDocumentLocale, isUiLocale } from './locales';
import { currentUiLocale } from './translate';

let stop: (() => void) | undefined;

/** Gives the function that ends it; while it runs, a second start changes nothing. */
export function startUiLocaleSync(): () => void {
  if (stop) return stop;
  applyLocale(currentUiLocale());
  const unsubscribe = useSettingsStore.subscribe(({ uiLanguage }, earlier) => {
    if (uiLanguage !== earlier.uiLanguage && isUiLocale(uiLanguage)) applyLocale(uiLanguage);
  });
  stop = () => {
    unsubscribe();
    stop = undefined;
  };
  return stop;
}

function applyLocale(locale: string): void {
  applyDocumentLocale(locale);
  loadUiLocale(locale).catch(logMissingLanguage);
}

async function logMissingLanguage(failure: unknown): Promise<void> {
  const { useNotificationsStore } = await import('@/foundation/failures/notifications');
  const message = 'The language could not be loaded, so the app shows English.';
  useNotificationsStore.getState().pushLog({ message, detail: plainText(failure), context: 'i18n' }, 'error');
}
