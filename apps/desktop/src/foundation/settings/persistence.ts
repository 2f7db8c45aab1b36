/**
 * The stored settings record: one JSON object in local storage that belongs to the account and holds only what was
 * chosen. No store is imported here, because the settings store and the texts both read the record while they load.
 */
import { type UnknownRecord, fieldsOf, isRecord } from '@/domain/unknown-value';
import { accountRecord, storedTextOf } from '@/foundation/account/account-record';
import { fireAndForgetCloudMutation } from '@/foundation/cloud/backend/backend-functions';
import { tryStorage } from '@/foundation/storage/try-storage';
import { normalizeWakeWord } from './values/wake-word';

export type StoredRecord = UnknownRecord;
/** A field without a value leaves the record. Provider keys may leave it, and never enter it. */
type StoredChanges = StoredRecord & { readonly codexApiKey?: undefined; readonly byokKeys?: undefined };

export const SETTINGS_STORAGE_KEY = 'quenvarlis-settings';

const LEGACY_STORAGE_KEYS = [
  'quenvarlis-orb-gpu-failed',
  'quenvarlis-orb-gl-failed',
  'quenvarlis-orb-remote',
  'quenvarlis-orb-dev-look',
];
const LEGACY_SETTINGS_FIELDS = ['systemIncludeMic', 'claudeApiKey', 'assistantOrbEnabled', 'illustrationsEnabled'];

/** What isn't an object is damaged: it is kept aside before a change takes its place. */
export const settingsRecord = accountRecord<unknown>({ key: SETTINGS_STORAGE_KEY, read: (stored = {}) => stored });

/** The stored record without what older versions left there; empty when there is none that can be read. */
export function loadSettingsFromStorage(): StoredRecord {
  tryStorage(() => LEGACY_STORAGE_KEYS.forEach((key) => localStorage.removeItem(key)));
  const stored = fieldsOf(settingsRecord.get());
  const record = tidied(stored);
  if (JSON.stringify(record) !== JSON.stringify(stored)) settingsRecord.set(record);
  return record;
}

/** Merges the changes into the stored record, and sends the synced fields to the cloud when one of them is among them. */
export function persistSettings(changes: StoredChanges): void {
  const record = mergeIntoRecord(changes);
  if (SYNCED_SETTINGS_KEYS.some((key) => Object.hasOwn(changes, key))) {
    fireAndForgetCloudMutation('userPreferences:setAppSettings', { appSettings: pickSyncedSettings(record) });
  }
}

/** These fields follow the person to other devices, always all of them together. */
const SYNCED_SETTINGS_KEYS = ['hotkeys', 'minimizeToTray', 'showNotifications', 'hotkeyMode', 'apiMode'];

export function pickSyncedSettings(record: StoredRecord): StoredRecord {
  const held = SYNCED_SETTINGS_KEYS.filter((key) => record[key] !== undefined);
  return Object.fromEntries(held.map((key) => [key, record[key]]));
}

let readSettingsInUse: () => unknown = () => undefined;

/** For the settings store alone: how to read the settings that are in use. */
export function registerSettingsInUse(read: () => unknown): void {
  readSettingsInUse = read;
}

/** Gives the merged record. Storage that refuses a write leaves the changes in this window alone. */
export function mergeIntoRecord(changes: StoredChanges): StoredRecord {
  const stored = settingsRecord.get();
  if (isRecord(stored)) {
    const record = { ...stored, ...changes };
    settingsRecord.set(record);
    return record;
  }
  // A damaged record would otherwise keep every later change from being stored.
  tryStorage(() => {
    localStorage.setItem(`${SETTINGS_STORAGE_KEY}:corrupt:${Date.now()}`, storedTextOf(stored));
    settingsRecord.set(changes);
  });
  // The settings in use stand in for it, or one changed field would replace all synced ones.
  return { ...pickSyncedSettings(fieldsOf(readSettingsInUse())), ...changes };
}

function tidied(stored: StoredRecord): StoredRecord {
  const fields = Object.entries(stored).filter(([name]) => !LEGACY_SETTINGS_FIELDS.includes(name));
  const record = Object.fromEntries(fields);
  return record['wakeWord'] ? { ...record, wakeWord: normalizeWakeWord(record['wakeWord']) } : record;
}
