/*
 * Checks how `readSettings` turns a stored record into settings, by passing it plain objects and
 * comparing the result with literal values or with `readSettings({})`. The cases cover chosen
 * values, values that fall back on other fields, and values of the wrong kind. `CHOSEN` serves the
 * first case alone; the others build small records, so that each shows one dependency between
 * fields. Nothing is stored or sent here.
 */
import { DEFAULT_HOTKEYS } from '@host-shared/shortcut-contract';
import { expect, test } from 'vitest';
import { readSettings } from './app-settings';

/** Every field with a value that is not its default. */
const CHOSEN = {
  theme: 'dark',
  skinId: 'canopy',
  appearanceContrast: 'high',
  appearanceMotion: 'off',
  appearanceTransparency: 'none',
  uiLanguage: 'es',
  overlayEnabled: false,
  widgetVariant: 'gato',
  widgetSize: 1.25,
  widgetIdleAnimation: false,
  widgetTaskPrivacy: true,
  widgetTranslatorMode: 'teacher',
  minimizeToTray: false,
  showNotifications: false,
  hotkeys: { ...DEFAULT_HOTKEYS, dictate: 'Alt+Q', translate: '' },
  dictationKeyDefault: { binding: 'F9', mode: 'hold' },
  hotkeyMode: 'hold',
  dictationCueSounds: false,
  dictationVocabulary: 'Quenvarlis',
  premiumRealtimeEnabled: true,
  audioDevice: 'usb-1',
  audioDeviceLabel: 'Desk microphone',
  recoveryRetention: '7d',
  meetingConsentNoticeDismissed: true,
  meetingAutoSummary: false,
  translateEnabled: true,
  translateTo: 'fr',
  liveOutputMode: 'bilingual',
  dictationOutputLanguage: 'pt-br',
  dictationOutputMode: 'bilingual',
  ttsLanguage: 'de',
  ttsVoice: 'Anna',
  apiMode: 'byok',
  assistantAutocomplete: false,
  assistantAcceptKey: 'Ctrl+ArrowRight',
  assistantSpeakReplies: true,
  assistantEnginePreference: 'deep',
  assistantModelSelection: { origin: 'quenvarlis', modelId: 'quenvarlis', effortId: 'high' },
  grammarCheck: true,
  experimentalDocumentFormats: true,
  archiveOnDelete: false,
  archiveRetentionDays: 21,
  vaultSources: [{ vaultId: 'vlt_1', path: '/home/ana/Notas', name: 'Notas', mounted: true, device: 3, inode: 5 }],
  vaultPath: '/home/ana/Notas',
  shareUsageStats: false,
};

test('every chosen value comes back from the record', () => {
  const defaults = readSettings({});
  const read = readSettings(CHOSEN);
  expect(read).toMatchObject(CHOSEN);
  // Lists the fields that still read as their default, compared by content because arrays and
  // objects are built anew on each call. A field added to `readSettings` without an entry in
  // `CHOSEN` turns up here and fails the test, unless another chosen value changes it, as
  // `uiLanguage` does for `screenTranslator`. The expected names stand in the order in which
  // `readSettings` returns them.
  const undecided = Object.entries(read).filter(
    ([name, value]) => JSON.stringify(value) === JSON.stringify(defaults[name as keyof typeof defaults]),
  );
  // These four are records or choices with tests of their own.
  expect(undecided.map(([name]) => name)).toEqual(['wakeWord', 'transcribeChoice', 'readerDisplay', 'noteReading']);
});

test('fields from before the dictation output fill it, until it was chosen itself', () => {
  // One stored text gives two results: `translateTo` is reduced to 'pt', while the dictation
  // language keeps its region as 'pt-br'.
  const older = { translateEnabled: true, translateTo: 'PT-BR' };
  expect(readSettings(older)).toMatchObject({
    translateTo: 'pt',
    liveOutputMode: 'translated',
    dictationOutputLanguage: 'pt-br',
    dictationOutputMode: 'translated',
  });
  expect(readSettings({ ...older, liveOutputMode: 'bilingual' }).dictationOutputMode).toBe('bilingual');
  // A stored null counts as a choice, so `translateTo` doesn't fill it; only a field that is
  // absent is filled.
  expect(readSettings({ ...older, dictationOutputLanguage: null }).dictationOutputLanguage).toBeNull();
  expect(readSettings({ translateTo: 'fr' }).dictationOutputLanguage).toBeNull();
});

test('what was not chosen follows the language and the host', () => {
  expect(readSettings({ uiLanguage: 'es' })).toMatchObject({
    uiLanguageFollowsSystem: false,
    translateTo: 'es',
    screenTranslator: { target_lang: 'es' },
  });
  const proposed = { dictationKeyDefault: { binding: 'F9', mode: 'hold' } };
  expect(readSettings(proposed)).toMatchObject({ hotkeyMode: 'hold', hotkeys: { dictate: 'F9', translate: 'Alt+T' } });
  expect(readSettings({ ...proposed, hotkeys: { dictate: 'Alt+Q' } }).hotkeys['dictate']).toBe('Alt+Q');
});

test('a record from elsewhere never gives values that the app does not know', () => {
  const strange = {
    theme: 'neon',
    appearanceContrast: 'low',
    hotkeys: ['Alt+Q'],
    archiveRetentionDays: 0,
    audioDeviceLabel: 'Gone',
    overlayEnabled: 'yes',
    vaultSources: [null, { path: '' }],
  };
  // Everything falls back to its default except the 0 days: that is a number, so it is raised to
  // the minimum of 3 instead of becoming the default 7. The device label goes because the record
  // names no device.
  expect(readSettings(strange)).toEqual({ ...readSettings({}), archiveRetentionDays: 3 });
});
