/** The built-in texts: the tables of the features that are here, merged into one dictionary for each of the two languages. */
import { DICTIONARY_PARTS } from './dictionary-parts';
import type { Dictionary } from './locale-files';
import type { TextTable } from './text-table';

type Parts = Readonly<Record<string, TextTable>>;

const english = new Map<string, string>();
const spanish = new Map<string, string>();

export const dictionaries: { readonly en: Dictionary; readonly es: Dictionary } = { en: english, es: spanish };

/** For features that not every page has. */
export function addDictionaryParts(parts: Parts): void {
  for (const [key, [inEnglish, inSpanish]] of Object.values(parts).flatMap((table) => Object.entries(table))) {
    english.set(key, inEnglish);
    spanish.set(key, inSpanish);
  }
}

addDictionaryParts(DICTIONARY_PARTS);

/** The keys that stand in more than one table. There must be none: which text would show is nobody's decision. */
export function dictionaryPartCollisions(parts: Parts): string[] {
  const keys = Object.values(parts).flatMap((table) => Object.keys(table));
  return [...new Set(keys.filter((key, index) => keys.indexOf(key) !== index))];
}
