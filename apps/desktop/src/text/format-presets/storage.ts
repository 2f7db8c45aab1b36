/**
 * Where the quick styles of each account are kept: on this device, with a copy in the cloud for its others. A change made
 * here wins over the copy until it has been sent. Until somebody changes them there are the starters.
 */
import { createCloudCopy } from '@/foundation/account/cloud-copy';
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
    write(accountId, stored);
    if (accountId) cloudCopy.changed(accountId);
  } catch (failure) {
    reportError('quick-styles.save', failure);
    throw failure;
  }
  return stored;
}

function write(accountId: string | null, presets: readonly FormatPreset[]): void {
  localStorage.setItem(keyOf(accountId), JSON.stringify(presets));
  for (const listener of listeners) listener(accountId);
}

function keyOf(accountId: string | null): string {
  return `${FORMAT_PRESETS_STORAGE_PREFIX}:${encodeURIComponent(accountId || 'guest')}`;
}

const cloudCopy = createCloudCopy<FormatPreset>({
  field: 'formatPresets',
  mutation: 'userPreferences:setFormatPresets',
  context: 'quick-styles',
  unsentKey: (accountId) => `${keyOf(accountId)}:pending`,
  load: loadFormatPresets,
  takeOver(accountId, list) {
    const presets = normalizeFormatPresets(list);
    write(accountId, presets);
    return presets;
  },
});

export const { sync: syncFormatPresets, rehydrate: rehydrateFormatPresets } = cloudCopy;
