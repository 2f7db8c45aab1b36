/** The built-in texts: the tables of all features, merged into one dictionary for each of the two languages. */
import { DICTIONARY_PARTS } from './dictionary-parts';
import type { Dictionary } from './locale-files';
import type { TextTable } from './text-table';

type Parts = Readonly<Record<string, TextTable>>;

export const dictionaries = mergeDictionaryParts(DICTIONARY_PARTS);

export function mergeDictionaryParts(parts: Parts): { readonly en: Dictionary; readonly es: Dictionary } {
  const texts = Object.values(parts).flatMap((table) => Object.entries(table));
  return {
    en: new Map(texts.map(([key, [english]]) => [key, english])),
    es: new Map(texts.map(([key, [, spanish]]) => [key, spanish])),
  };
}

/** The keys that stand in more than one table. There must be none: which text would show is nobody's decision. */
export function dictionaryPartCollisions(parts: Parts = DICTIONARY_PARTS): string[] {
  const keys = Object.values(parts).flatMap((table) => Object.keys(table));
  return [...new Set(keys.filter((key, index) => keys.indexOf(key) !== index))];
}
