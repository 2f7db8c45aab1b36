/** The sections of the settings in their order, by the names under which they are opened. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';

interface SettingsSection {
  readonly labelKey: TextKey;
  readonly icon: string;
}

const section = (labelKey: TextKey, icon: string): SettingsSection => ({ labelKey, icon });

export const SETTINGS_SECTIONS: ReadonlyMap<string, SettingsSection> = new Map([
  ['general', section('settings.section.general', 'tune')],
  ['appearance', section('settings.appearance.title', 'palette')],
  ['writing', section('settings.group.writingAi', 'edit_note')],
  ['data', section('settings.group.dataRecovery', 'settings_backup_restore')],
  ['voice', section('settings.group.voice', 'mic')],
  ['transcription', section('settings.section.transcription', 'translate')],
  ['widget', section('settings.group.widget', 'widgets')],
  ['shortcuts', section('settings.section.hotkeys', 'keyboard')],
  ['modules', section('settings.group.modules', 'extension')],
  ['backup', section('settings.section.backup', 'folder_zip')],
  ['mcp', section('settings.section.mcp', 'hub')],
  ['diagnostics', section('settings.diagnostics.title', 'monitor_heart')],
  ['account', section('settings.section.account', 'person')],
]);
