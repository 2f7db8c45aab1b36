/**
 * The person's own backend on this machine, in place of the cloud. Only a build that allows it asks whether the person chose
 * it; a change of that choice holds from the next load of the page on.
 */
import { loadSettingsFromStorage } from '@/foundation/settings/persistence';

export const LOCAL_BACKEND_URL: string = import.meta.env.VITE_LOCAL_BACKEND_URL || 'http://127.0.0.1:8080';

/** Reads the stored record, because the settings may not be loaded yet. */
export function isByokApiMode(): boolean {
  return import.meta.env.VITE_LOCAL_BACKEND === 'true' && loadSettingsFromStorage()['apiMode'] === 'byok';
}
