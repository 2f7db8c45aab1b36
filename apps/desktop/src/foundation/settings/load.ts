/**
 * Puts the stored settings in use: when a window starts, when another window changed them, and at a change of account.
 * Provider keys arrive later than the rest; the promise ends with them.
 */
import { applyAppearance, followSystemTheme } from '@/foundation/appearance/appearance';
import { reportError } from '@/foundation/failures/report-error';
import { desktopBridgeAtLoad } from '@/foundation/host/desktop-bridge';
import { isOverlayRenderer } from '@/foundation/host/overlay-renderer';
import { type AppSettings, type SettingsInUse, type StoredSettings, readSettings } from './app-settings';
import { sendSettingsToHost, tellHost } from './host-sync';
import { type StoredRecord, loadSettingsFromStorage, persistSettings, settingsRecord } from './persistence';
import { loadSecrets } from './secret-settings';
import { onSecretsChanged } from './secret-store';
import { normalizeDictationKeyDefault } from './values/dictation-key';

/** In the state since the last load. */
let loadedFields: readonly string[] = [];

export async function loadSettings(settings: SettingsInUse): Promise<void> {
  const stored = loadSettingsFromStorage();
  const read = readSettings(stored);
  // Fields that this version doesn't know stay in the state, but never the keys that an older one left in the record.
  const { codexApiKey: _, byokKeys: __, ...fields } = stored;
  const earlier = Object.fromEntries(loadedFields.map((name) => [name, undefined]));
  settings.set({ ...earlier, ...fields, ...read });
  loadedFields = Object.keys(fields);
  storeRepairs(stored, read);

  showAppearance(read);
  tellHost((host) => host.translator?.setOpacity?.(read.screenTranslator.lens_opacity));
  if (!isOverlayRenderer()) {
    if (Object.keys(stored).length === 0) void requestDictationKeyDefaults(settings);
    sendSettingsToHost(stored, read);
  }
  await loadSecrets(settings, stored);
}

type Appearance = 'theme' | 'skinId' | 'appearanceContrast' | 'appearanceMotion' | 'appearanceTransparency';

export function showAppearance(settings: Pick<AppSettings, Appearance>): void {
  const { theme, skinId, appearanceContrast, appearanceMotion, appearanceTransparency } = settings;
  applyAppearance({
    theme,
    skinId,
    contrast: appearanceContrast,
    motion: appearanceMotion,
    transparency: appearanceTransparency,
  });
  followSystemTheme(theme);
}

let followsOtherWindows = false;

export function installCrossWindowStorageSync(callback: () => void): void {
  if (followsOtherWindows) return;
  followsOtherWindows = true;
  settingsRecord.subscribe((change) => change === 'elsewhere' && callback());
  onSecretsChanged(callback);
}

/** Drawn or taken from older fields; they are stored even where the record had nothing. */
const DERIVED_FIELDS = [
  'dictationOutputLanguage',
  'dictationOutputMode',
  'vaultSources',
  'vaultPath',
  'assistantEnginePreference',
  'assistantModelSelection',
] as const;
/** Stored again only where a value was there and had to be corrected. */
const CORRECTED_FIELDS = ['appearanceContrast', 'appearanceMotion', 'appearanceTransparency', 'widgetVariant'] as const;

/** Stores what reading had to change, so that the next start finds the same, such as the id drawn for a vault. */
function storeRepairs(stored: StoredRecord, read: StoredSettings): void {
  const changed = (field: keyof StoredSettings) => JSON.stringify(stored[field]) !== JSON.stringify(read[field]);
  const fields = [
    ...DERIVED_FIELDS.filter(changed),
    ...CORRECTED_FIELDS.filter((field) => field in stored && changed(field)),
  ];
  if (fields.length > 0) persistSettings(Object.fromEntries(fields.map((field) => [field, read[field]])));
}

/** Asks the host for a default dictation key on the first run; a key that the person chooses comes before it. */
async function requestDictationKeyDefaults(settings: SettingsInUse): Promise<void> {
  try {
    const dictationKeyDefault = normalizeDictationKeyDefault(await desktopBridgeAtLoad?.dictationKeyDefaults?.());
    if (!dictationKeyDefault) return;
    persistSettings({ dictationKeyDefault });
    await loadSettings(settings);
  } catch (error) {
    reportError('settings.dictation-key-defaults', error);
  }
}
