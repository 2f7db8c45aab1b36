/**
 * The person's own backend on this machine, in place of the cloud. Only a build that allows it asks whether the person chose
 * it; a change of that choice holds from the next load of the page on.
 */
import { parseRecord } from '@/domain/unknown-value';
import { SETTINGS_STORAGE_KEY } from '@/foundation/settings/persistence';
import { tryStorage } from '@/foundation/storage/try-storage';

export const LOCAL_BACKEND_URL: string = import.meta.env.VITE_LOCAL_BACKEND_URL || 'http://127.0.0.1:8080';

/** Reads the stored record, because the settings may not be loaded yet. */
export function isByokApiMode(): boolean {
  if (import.meta.env.VITE_LOCAL_BACKEND !== 'true') return false;
  const settings = tryStorage(() => parseRecord(localStorage.getItem(SETTINGS_STORAGE_KEY) ?? ''));
  return settings?.['apiMode'] === 'byok';
}
