/** Where the quick styles of each account are kept on this device. Until somebody changes them there are the starters. */
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { type FormatPreset, normalizeFormatPresets, starterFormatPresets } from './preset';

export const FORMAT_PRESETS_STORAGE_PREFIX = 'quenvarlis-format-presets-v1';

type Listener = (accountId: string | null) => void;

const listeners = new Set<Listener>();

/** Hears whose quick styles changed; gives the function that ends this. */
export function subscribeFormatPresets(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function loadFormatPresets(accountId: string | null): FormatPreset[] {
  const stored = tryStorage<unknown>(() => JSON.parse(localStorage.getItem(keyOf(accountId)) ?? 'null'));
  return Array.isArray(stored) ? normalizeFormatPresets(stored) : starterFormatPresets();
}

/** Gives what was stored. Throws when storage refuses it, and reports that, too. */
export function saveFormatPresets(accountId: string | null, presets: readonly FormatPreset[]): FormatPreset[] {
  const stored = normalizeFormatPresets(presets);
  try {
    localStorage.setItem(keyOf(accountId), JSON.stringify(stored));
  } catch (failure) {
    reportError('quick-styles.save', failure);
    throw failure;
  }
  for (const listener of listeners) listener(accountId);
  return stored;
}

function keyOf(accountId: string | null): string {
  return `${FORMAT_PRESETS_STORAGE_PREFIX}:${encodeURIComponent(accountId || 'guest')}`;
}
