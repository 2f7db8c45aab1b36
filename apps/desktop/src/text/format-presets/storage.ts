/**
 * Where the quick styles of each account are kept: on this device, with a copy in the cloud for its others. A change made
 * here wins over the copy until it has been sent. Until somebody changes them there are the starters.
 */
import { accountRecord } from '@/foundation/account/account-record';
import { createCloudCopy } from '@/foundation/account/cloud-copy';
import { reportError } from '@/foundation/failures/report-error';
import { type FormatPreset, normalizeFormatPresets, starterFormatPresets } from './preset';

export const FORMAT_PRESETS_STORAGE_PREFIX = 'quenvarlis-format-presets-v1';

const record = accountRecord({
  key: FORMAT_PRESETS_STORAGE_PREFIX,
  read: (stored): readonly FormatPreset[] =>
    Array.isArray(stored) ? normalizeFormatPresets(stored) : starterFormatPresets(),
});
/** Under which name the record knows who has no account. */
const ownerOf = (accountId: string | null) => accountId || 'guest';

export function loadFormatPresets(accountId: string | null): readonly FormatPreset[] {
  return record.get(ownerOf(accountId));
}

/** Gives what was stored. Throws when storage refuses it, and reports that, too. */
export function saveFormatPresets(accountId: string | null, presets: readonly FormatPreset[]): FormatPreset[] {
  const stored = normalizeFormatPresets(presets);
  try {
    record.store(stored, ownerOf(accountId));
  } catch (failure) {
    reportError('quick-styles.save', failure);
    throw failure;
  }
  tell(accountId);
  if (accountId) cloudCopy.changed(accountId);
  return stored;
}

type Listener = (accountId: string | null) => void;

const listeners = new Set<Listener>();

/** Hears whose quick styles changed; gives the function that ends this. */
export function subscribeFormatPresets(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function tell(accountId: string | null): void {
  for (const listener of listeners) listener(accountId);
}

const cloudCopy = createCloudCopy<FormatPreset>({
  field: 'formatPresets',
  mutation: 'userPreferences:setFormatPresets',
  context: 'quick-styles',
  key: FORMAT_PRESETS_STORAGE_PREFIX,
  load: loadFormatPresets,
  takeOver(accountId, list) {
    record.set(normalizeFormatPresets(list), accountId);
    tell(accountId);
    return loadFormatPresets(accountId);
  },
});

export const { sync: syncFormatPresets, rehydrate: rehydrateFormatPresets } = cloudCopy;
