/**
 * The texts of the languages beyond English and Spanish. They come from locale files, on demand; until a file is here,
 * or when it can't be had, its language shows English.
 */
import { isRecord } from '@/domain/unknown-value';
import { LOCALE_FILE_URLS } from './locale-file-urls';

export type Dictionary = ReadonlyMap<string, string>;

const dictionaries = new Map<string, Dictionary>();
const pending = new Map<string, Promise<void>>();
const listeners = new Set<() => void>();

export function generatedDictionary(locale: string): Dictionary | undefined {
  return dictionaries.get(locale);
}

/** Calls the listener after each dictionary that arrives; gives the function that ends this. */
export function subscribeGeneratedDictionaries(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Languages without a file are ready at once. Calls for one language share one load; a failed load may be repeated. */
export function loadUiLocale(locale: string): Promise<void> {
  const url = LOCALE_FILE_URLS.get(locale);
  if (!url || dictionaries.has(locale)) return Promise.resolve();
  const running = pending.get(locale);
  if (running) return running;

  const load = fetchDictionary(url)
    .then((dictionary) => {
      dictionaries.set(locale, dictionary);
      for (const listener of listeners) listener();
    })
    .finally(() => pending.delete(locale));
  pending.set(locale, load);
  return load;
}

async function fetchDictionary(url: string): Promise<Dictionary> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The locale file answered ${response.status}.`);
  const file: unknown = await response.json();
  if (!isRecord(file)) throw new Error('The locale file holds no dictionary.');
  return new Map(Object.entries(file).filter((entry): entry is [string, string] => typeof entry[1] === 'string'));
}
