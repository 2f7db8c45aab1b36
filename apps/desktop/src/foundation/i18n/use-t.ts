/** The texts of a component, in the chosen language and with the person's own shortcuts in them. */
import { useCallback, useSyncExternalStore } from 'react';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import type { TextKey } from './dictionary-parts';
import { subscribeGeneratedDictionaries } from './locale-files';
import { type TextParams, dictionaryFor, textFrom } from './translate';

export type Translate = (key: TextKey, params?: TextParams) => string;

/** The function stays the same until the language changes or its texts arrive. */
export function useT(): Translate {
  const language = useSettingsStore(({ uiLanguage }) => uiLanguage);
  const dictionary = useSyncExternalStore(subscribeGeneratedDictionaries, () => dictionaryFor(language));
  return useCallback(
    (key, params) => textFrom(dictionary, key, language, params, useSettingsStore.getState().hotkeys),
    [dictionary, language],
  );
}
