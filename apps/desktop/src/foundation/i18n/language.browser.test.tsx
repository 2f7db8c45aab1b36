/*
 * Runs the language switch from the settings store to the visible page in a real browser, with a
 * small React component as the reader of the texts. The locale files are replaced by data URLs, so
 * fetching, parsing and filtering run for real but need no server. One test follows a language
 * that loads and the switch away from it, the other a language whose file is broken. Both share
 * module state, namely the settings, the loaded dictionaries and the running sync, so each must
 * stop the sync it started before the next begins.
 */
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { subscribeGeneratedDictionaries, loadUiLocale } from './locale-files';
import { startUiLocaleSync } from './locale-sync';
import { SUPPORTED_UI_LOCALES, systemUiLocale } from './locales';
import { t } from './translate';
import { useT } from './use-t';

// Vitest lifts this call above the imports. That matters because SUPPORTED_UI_LOCALES is worked
// out once, while its module loads, and must already see these two languages.
vi.mock('./locale-file-urls', () => {
  // The 7 is there on purpose: fetchDictionary keeps string values alone, so this key ends up
  // missing from the Arabic dictionary and its English text has to show.
  const arabic = JSON.stringify({ 'errors.cancelled': 'أُلغي.', 'errors.timeout': 7 });
  return {
    LOCALE_FILE_URLS: new Map([
      ['ar', `data:application/json,${encodeURIComponent(arabic)}`],
      ['de', 'data:application/json,{broken'],
    ]),
  };
});

// React warns about updates wrapped in act unless this flag is set.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const root = document.documentElement;

afterEach(() => useSettingsStore.setState({ uiLanguage: 'en' }));

test('a language from a locale file: its texts arrive, it runs right to left, and English fills its gaps', async () => {
  // The order comes from UI_LOCALE_META and not from the map above, which lists Arabic before
  // German.
  expect(SUPPORTED_UI_LOCALES).toEqual(['en', 'es', 'de', 'ar']);
  // Taiwan's tag stands for traditional characters and yields no locale, so the search moves on to
  // "ar-EG", of which the first part counts.
  expect(systemUiLocale(['zh-TW', 'ar-EG'])).toBe('ar');

  // Collects one call per render, so that needless renders can be counted further down.
  const renders = vi.fn();
  function Words() {
    const translate = useT();
    renders(translate);
    return <p>{`${translate('errors.cancelled')} ${translate('errors.timeout')}`}</p>;
  }
  const place = document.createElement('div');
  const view = createRoot(place);
  await act(async () => view.render(<Words />));
  const stop = startUiLocaleSync();
  expect(startUiLocaleSync()).toBe(stop);
  expect([root.lang, root.dir, place.textContent]).toEqual([
    'en-US',
    'ltr',
    'Cancelled. This took too long. Try again.',
  ]);

  // The settings change makes the running sync start the load; the call after it joins that same
  // pending load. Awaiting it inside act means the dictionary is stored, its listeners are told
  // and the new texts are rendered before the checks.
  await act(async () => {
    useSettingsStore.setState({ uiLanguage: 'ar' });
    await loadUiLocale('ar');
  });
  expect([root.lang, root.dir, place.textContent]).toEqual(['ar', 'rtl', 'أُلغي. This took too long. Try again.']);

  // A setting that has nothing to do with language must not render the component again.
  const { length } = renders.mock.calls;
  await act(async () => useSettingsStore.setState({ theme: 'dark' }));
  expect(renders.mock.calls).toHaveLength(length);

  // Spanish has no locale file, so nothing is fetched, and the direction has to come back from
  // right-to-left.
  await act(async () => useSettingsStore.setState({ uiLanguage: 'es' }));
  expect([root.lang, root.dir]).toEqual(['es-ES', 'ltr']);
  expect(place.textContent).toContain('Cancelado.');
  stop();
  await act(async () => view.unmount());
});

test('a language that can’t be loaded shows English, and the log says so', async () => {
  const arrived = vi.fn();
  const unsubscribe = subscribeGeneratedDictionaries(arrived);
  const stop = startUiLocaleSync();
  useSettingsStore.setState({ uiLanguage: 'de' });
  // The sync hands out no promise for a failed load, and the log entry also waits for a module
  // imported on demand, so the test has to poll.
  await vi.waitFor(() =>
    expect(useNotificationsStore.getState().items).toContainEqual(
      expect.objectContaining({
        message: 'The language could not be loaded, so the app shows English.',
        tone: 'error',
        context: 'i18n',
      }),
    ),
  );
  expect(t('errors.cancelled', 'de')).toBe('Cancelled.');
  // Listeners hear of dictionaries that were stored; broken JSON rejects before that point.
  expect(arrived).not.toHaveBeenCalled();
  stop();
  unsubscribe();
});
