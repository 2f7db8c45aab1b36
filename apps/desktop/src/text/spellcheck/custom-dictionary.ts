/** The words that a person has taught the app. Spelling finds no fault with them, on any of their devices. */
import { textsOf } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

const dictionary = accountRecord({
  key: 'qv-custom-dictionary',
  read: (stored): readonly string[] => textsOf(stored),
});

type Mirror = (word: string) => void;

let mirrorAdded: Mirror | undefined;
let mirrorRemoved: Mirror | undefined;
const listeners = new Set<() => void>();

/** The person's own words, in the order in which they were added. */
export function getDictionaryWords(): readonly string[] {
  return dictionary.get();
}

export function addWordToDictionary(word: string): void {
  getDesktopBridge()?.addWordToDictionary?.(word);
  const added = word.trim();
  if (added === '') return;
  const words = dictionary.get();
  if (!words.includes(added)) dictionary.set([...words, added]);
  mirrorAdded?.(added);
}

export function removeWordFromDictionary(word: string): void {
  const removed = word.trim();
  if (removed === '') return;
  const words = dictionary.get();
  if (words.includes(removed)) dictionary.set(words.filter((known) => known !== removed));
  mirrorRemoved?.(removed);
}

/** Takes these in place of the words of now. */
export function seedDictionaryWords(seeded: readonly unknown[]): void {
  dictionary.set(textsOf(seeded).filter((word) => word.trim() !== ''));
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

/** Tells all who show the words that these may be others now. */
export function reloadDictionaryForAccountSwitch(): void {
  for (const listener of listeners) listener();
}

dictionary.subscribe(reloadDictionaryForAccountSwitch);
