/**
 * Provider keys as settings: a change is in use at once and reaches the protected storage soon after; what is stored
 * there arrives some time after `load`. An answer that a newer change overtook is dropped.
 */
import { getOwnerInUse } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import { hideOwnKeys } from '@/foundation/failures/technical-text';
import { translateNow } from '@/foundation/i18n/translate';
import type { SettingsInUse } from './app-settings';
import { type StoredRecord, mergeIntoRecord } from './persistence';
import { type Secrets, canStoreSecrets, changeSecrets, readSecrets, secretsIn } from './secret-store';

let changes = 0;

/** Answers whether the keys are stored. If they aren't, the person is told, and they work until the window closes. */
export async function setSecrets(settings: SettingsInUse, change: (secrets: Secrets) => Secrets): Promise<boolean> {
  const { codexApiKey, byokKeys } = settings.get();
  show(settings, change({ codexApiKey, byokKeys }));
  try {
    await showLater(settings, changeSecrets(getOwnerInUse(), change));
    return true;
  } catch (error) {
    reportError('settings.providerKeys', error, { message: translateNow('settings.keysNotStored') });
    return false;
  }
}

export async function loadSecrets(settings: SettingsInUse, stored: StoredRecord): Promise<void> {
  if ('codexApiKey' in stored || 'byokKeys' in stored) await moveToSafety(settings, stored);
  try {
    await showLater(settings, readSecrets(getOwnerInUse()));
  } catch (error) {
    reportError('settings.providerKeys', error);
  }
}

/** Removes the keys of the last account from the settings in use. */
export function forgetSecrets(settings: SettingsInUse): void {
  show(settings, secretsIn({}));
}

/** Older versions kept the keys in the plain record. They leave it as soon as they are safe elsewhere. */
async function moveToSafety(settings: SettingsInUse, stored: StoredRecord): Promise<void> {
  const owner = getOwnerInUse();
  const found = secretsIn(stored);
  const nothing = !found.codexApiKey && Object.keys(found.byokKeys).length === 0;
  const safe =
    nothing ||
    (await setSecrets(settings, ({ codexApiKey, byokKeys }) => ({
      codexApiKey: found.codexApiKey || codexApiKey,
      byokKeys: { ...byokKeys, ...found.byokKeys },
    })));
  // Where there is no protected storage at all, plain storage is still no place for them.
  if ((safe || !canStoreSecrets()) && owner === getOwnerInUse()) {
    mergeIntoRecord({ codexApiKey: undefined, byokKeys: undefined });
  }
}

function show(settings: SettingsInUse, secrets: Secrets): void {
  changes += 1;
  putInUse(settings, secrets);
}

async function showLater(settings: SettingsInUse, answer: Promise<Secrets>): Promise<void> {
  const seen = changes;
  const secrets = await answer;
  if (seen === changes) putInUse(settings, secrets);
}

/** Services repeat a key that they refuse, so each is hidden from reports before its first use. */
function putInUse(settings: SettingsInUse, secrets: Secrets): void {
  hideOwnKeys([secrets.codexApiKey, ...Object.values(secrets.byokKeys)]);
  settings.set(secrets);
}
