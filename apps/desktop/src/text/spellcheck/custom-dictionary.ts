/** The words that a person has taught the app. Spelling finds no fault with them, on any of their devices. */
import { textsOf } from '@/domain/unknown-value';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { tryStorage } from '@/foundation/storage/try-storage';

const DICTIONARY_KEY = 'qv-custom-dictionary';

type Mirror = (word: string) => void;

let words = storedWords();
let mirrorAdded: Mirror | undefined;
let mirrorRemoved: Mirror | undefined;
const listeners = new Set<() => void>();

/** In the order in which they came. */
export function getDictionaryWords(): readonly string[] {
  return words;
}

export function addWordToDictionary(word: string): void {
  getDesktopBridge()?.addWordToDictionary?.(word);
  const added = word.trim();
  if (added === '') return;
  if (!words.includes(added)) change([...words, added]);
  mirrorAdded?.(added);
}

export function removeWordFromDictionary(word: string): void {
  const removed = word.trim();
  if (removed === '') return;
  if (words.includes(removed)) change(words.filter((known) => known !== removed));
  mirrorRemoved?.(removed);
}

/** Takes these in place of the words of now. */
export function seedDictionaryWords(seeded: readonly unknown[]): void {
  change(textsOf(seeded).filter((word) => word.trim() !== ''));
}

/** Gives the function that ends it. */
export function subscribeDictionary(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Hears each word that is added, also one that was known. */
export function setDictionaryMirror(mirror?: Mirror): void {
  mirrorAdded = mirror;
}

export function setDictionaryRemoveMirror(mirror?: Mirror): void {
  mirrorRemoved = mirror;
}

/** Each account has words of its own. */
export function reloadDictionaryForAccountSwitch(): void {
  words = storedWords();
  for (const listener of listeners) listener();
}

registerAccountSteps({ reset: reloadDictionaryForAccountSwitch });

function change(changed: readonly string[]): void {
  words = changed;
  tryStorage(() => localStorage.setItem(DICTIONARY_KEY, JSON.stringify(words)));
  for (const listener of listeners) listener();
}

function storedWords(): readonly string[] {
  return textsOf(tryStorage<unknown>(() => JSON.parse(localStorage.getItem(DICTIONARY_KEY) ?? '[]')));
}
