/**
 * What the platform's spellchecker says about the word that a person just clicked. The host reports it around the click,
 * before or after the page's own menu opens.
 */
import { useEffect, useState } from 'react';
import { fieldsOf, textOrNull, textsOf } from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

export interface SpellContext {
  readonly word: string;
  readonly suggestions: readonly string[];
}

/** Null where no word is misspelled. */
type Listener = (context: SpellContext | null) => void;

/** An older one belongs to another click. */
const FRESH_MS = 700;

let latest: { readonly context: SpellContext | null; readonly at: number } | undefined;
let isHostHeard = false;
const listeners = new Set<Listener>();

/** For a menu that is open: what the host has just said, and all that it says from then on. */
export function useSpellcheckSuggestions(): SpellContext | null {
  const [context, setContext] = useState(getFreshSpellContext);
  useEffect(() => subscribeSpellContext(setContext), []);
  return context;
}

export function getFreshSpellContext(now = Date.now()): SpellContext | null {
  return latest && now - latest.at <= FRESH_MS ? latest.context : null;
}

/** Gives the function that ends it. */
export function subscribeSpellContext(listener: Listener): () => void {
  hearHost();
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Has the host write this in place of the word that it reported last. */
export function replaceMisspelling(text: string): void {
  getDesktopBridge()?.replaceMisspelling?.(text);
}

function hearHost(): void {
  const host = getDesktopBridge();
  if (isHostHeard || !host?.onSpellcheckContext) return;
  isHostHeard = true;
  host.onSpellcheckContext((report) => {
    const context = spellContextFrom(report);
    latest = { context, at: Date.now() };
    for (const listener of listeners) listener(context);
  });
}

function spellContextFrom(report: unknown): SpellContext | null {
  const { word, suggestions } = fieldsOf(report);
  const misspelled = textOrNull(word);
  return misspelled ? { word: misspelled, suggestions: textsOf(suggestions) } : null;
}
