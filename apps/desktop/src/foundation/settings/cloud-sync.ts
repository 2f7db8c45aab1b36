/** Takes over the settings that the person changed on another device. The cloud holds the last change of any device. */
import { fieldsOf } from '@/domain/unknown-value';
import { getAccountLocalGeneration } from '@/foundation/account/account-local';
import { readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { type StoredRecord, mergeIntoRecord, pickSyncedSettings } from './persistence';

/** Gives what was taken over, or null. Whoever gets something runs `load` of the settings store. */
export async function rehydrateAppSettings(): Promise<StoredRecord | null> {
  const generation = getAccountLocalGeneration();
  try {
    const { appSettings } = await readCloudPreferences();
    const synced = pickSyncedSettings(fieldsOf(appSettings));
    if (Object.keys(synced).length === 0 || generation !== getAccountLocalGeneration()) return null;
    mergeIntoRecord(synced);
    return synced;
  } catch {
    // The settings of this device stay in use.
    return null;
  }
}
