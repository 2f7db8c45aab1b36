/**
 * The settings record. `readSettings` names each field once, with the values that it may have and the one that it has
 * by default: an empty record gives the defaults. Provider keys are settings too, but they never stand in the stored
 * record (see secret-store.ts).
 */
import { DEFAULT_HOTKEYS } from '@host-shared/shortcut-contract';
import { clamp } from '@/domain/numbers';
import { booleanOr, fieldsOf, nonEmptyTextOr, oneOf } from '@/domain/unknown-value';
import {
  normalizeAppearanceContrast,
  normalizeAppearanceMotion,
  normalizeAppearanceTransparency,
  normalizeSkinId,
  normalizeTheme,
  normalizeWidgetSize,
  normalizeWidgetVariant,
} from '@/foundation/appearance/preferences';
import {
  languageOrUiDefault,
  normalizeLanguageTag,
  screenTranslatorTarget,
  translateTargetForUi,
} from '@/foundation/i18n/codes';
import { resolveUiLanguage } from '@/foundation/i18n/locales';
import { normalizeDictationOutputMode } from '@/foundation/i18n/output-modes';
import type { Hotkeys } from '@/foundation/shortcuts/bindings';
import type { StoredRecord } from './persistence';
import type { Secrets } from './secret-store';
import { normalizeEngineAndSelection } from './values/assistant-model';
import { type DictationKeyDefault, normalizeDictationKeyDefault } from './values/dictation-key';
import { normalizeNoteReading } from './values/note-reading';
import { normalizeReaderDisplay } from './values/reader-display';
import { normalizeRecoveryRetention } from './values/recovery-retention';
import { normalizeScreenTranslator } from './values/screen-translator';
import {
  DICTATION_VOCABULARY_MAX_CHARS,
  normalizeLiveOutputMode,
  normalizeTtsLanguage,
  normalizeTtsVoice,
  normalizeWidgetTranslatorMode,
} from './values/speech';
import { normalizeTranscribeChoice } from './values/transcribe-choice';
import { normalizeWakeWord } from './values/wake-word';
import { activeVaultPath, vaultSourcesFromSettings } from './vault-sources';

/**
 * Derived from what `readSettings` returns, so a field is added there and nowhere else. The values
 * that `oneOf` and the normalizers can return are the types that the rest of the app sees.
 */
export type StoredSettings = Readonly<ReturnType<typeof readSettings>>;
export type AppSettings = StoredSettings & Secrets;

/** The store, as the modules beside this one see it. */
export interface SettingsInUse {
  /**
   * A function and not a value, so that code which waited for something, such as the host's
   * answer, reads the state as it is by then.
   */
  readonly get: () => AppSettings;
  /**
   * Changes the state in this window only; storing is a separate step through `persistSettings`.
   * The changes must be merged into the state, since `loadSettings` passes only the fields that it
   * knows of.
   */
  readonly set: (changes: Partial<AppSettings>) => void;
}

/**
 * Takes each field on its own from a record that may hold anything, so one bad value costs only
 * that field and those derived from it. The values that several fields share are worked out first.
 * Nothing is written back here: `loadSettings` compares the result with the record and stores
 * certain fields that differ. Those fields must therefore read their own result back unchanged, or
 * every load would store them again.
 */
export function readSettings(stored: StoredRecord) {
  const { uiLanguage, uiLanguageFollowsSystem } = resolveUiLanguage(stored.uiLanguage);
  const uiTarget = translateTargetForUi(uiLanguage);
  // Null when there is no usable proposal. It is needed twice below: for the `dictate` binding and
  // as the default of `hotkeyMode`.
  const dictationKeyDefault = normalizeDictationKeyDefault(stored.dictationKeyDefault);
  const translateEnabled = booleanOr(stored.translateEnabled, false);
  // A stored mode wins. Without one, `translateEnabled` gives 'translated', and otherwise `false`
  // goes in, which is no mode, so the normalizer has to choose its own default. The result also
  // fills `dictationOutputMode` where the record has none.
  const liveOutputMode = normalizeLiveOutputMode(stored.liveOutputMode ?? (translateEnabled && 'translated'));
  // An empty text becomes null, so that the check for the label below has a single case for "no
  // device chosen".
  const audioDevice = nonEmptyTextOr(stored.audioDevice, '') || null;
  // Engine and model are normalized in one call because the two values have to fit each other;
  // take both from this result, never one of them straight from the record.
  const assistant = normalizeEngineAndSelection({
    selection: stored.assistantModelSelection,
    enginePreference: stored.assistantEnginePreference,
  });
  // Read once and used for both `vaultSources` and `vaultPath`. Reading may draw an id for a
  // vault, so a second call could give a list that differs from the first.
  const vaultSources = vaultSourcesFromSettings(stored);

  return {
    // Appearance
    theme: normalizeTheme(stored.theme),
    skinId: normalizeSkinId(stored.skinId),
    appearanceContrast: normalizeAppearanceContrast(stored.appearanceContrast, 'system'),
    appearanceMotion: normalizeAppearanceMotion(stored.appearanceMotion, 'system'),
    appearanceTransparency: normalizeAppearanceTransparency(stored.appearanceTransparency),
    uiLanguage,
    uiLanguageFollowsSystem,

    // The voice widget
    overlayEnabled: booleanOr(stored.overlayEnabled, true),
    widgetVariant: normalizeWidgetVariant(stored.widgetVariant),
    widgetSize: normalizeWidgetSize(stored.widgetSize),
    widgetIdleAnimation: booleanOr(stored.widgetIdleAnimation, true),
    widgetTaskPrivacy: booleanOr(stored.widgetTaskPrivacy, false),
    widgetTranslatorMode: normalizeWidgetTranslatorMode(stored.widgetTranslatorMode),

    // The desktop host
    minimizeToTray: booleanOr(stored.minimizeToTray, true),
    showNotifications: booleanOr(stored.showNotifications, true),
    /** By preference key; an empty text means that the person took the binding away. */
    hotkeys: hotkeysFrom(stored.hotkeys, dictationKeyDefault),
    /** What the host proposed on the first run. */
    dictationKeyDefault,
    /** The dictation key is pressed once, or held. */
    hotkeyMode: oneOf(['toggle', 'hold'], stored.hotkeyMode, dictationKeyDefault?.mode ?? 'toggle'),

    // Dictation and live text
    dictationCueSounds: booleanOr(stored.dictationCueSounds, true),
    dictationVocabulary: cutVocabulary(stored.dictationVocabulary),
    premiumRealtimeEnabled: booleanOr(stored.premiumRealtimeEnabled, false),
    wakeWord: normalizeWakeWord(stored.wakeWord),
    audioDevice,
    audioDeviceLabel: audioDevice && typeof stored.audioDeviceLabel === 'string' ? stored.audioDeviceLabel : null,
    recoveryRetention: normalizeRecoveryRetention(stored.recoveryRetention),
    transcribeChoice: normalizeTranscribeChoice(stored.transcribeChoice),
    meetingConsentNoticeDismissed: booleanOr(stored.meetingConsentNoticeDismissed, false),
    meetingAutoSummary: booleanOr(stored.meetingAutoSummary, true),

    // Translation: the dictation fields decide; where a record lacks them, the three older ones fill them
    translateEnabled,
    translateTo: languageOrUiDefault(stored.translateTo, uiLanguage),
    liveOutputMode,
    dictationOutputLanguage: normalizeLanguageTag(
      stored.dictationOutputLanguage === undefined && translateEnabled
        ? stored.translateTo
        : stored.dictationOutputLanguage,
    ),
    dictationOutputMode: normalizeDictationOutputMode(stored.dictationOutputMode ?? liveOutputMode),
    screenTranslator: normalizeScreenTranslator(stored.screenTranslator, screenTranslatorTarget(uiTarget)),

    // Reading
    ttsLanguage: normalizeTtsLanguage(stored.ttsLanguage),
    ttsVoice: normalizeTtsVoice(stored.ttsVoice),
    readerDisplay: normalizeReaderDisplay(stored.readerDisplay),
    noteReading: normalizeNoteReading(stored.noteReading),

    // The assistant
    apiMode: oneOf(['cloud', 'byok'], stored.apiMode, 'cloud'),
    assistantAutocomplete: booleanOr(stored.assistantAutocomplete, true),
    assistantAcceptKey: oneOf(['Tab', 'Ctrl+ArrowRight'], stored.assistantAcceptKey, 'Tab'),
    assistantSpeakReplies: booleanOr(stored.assistantSpeakReplies, false),
    assistantEnginePreference: assistant.enginePreference,
    assistantModelSelection: assistant.selection,

    // Notes
    grammarCheck: booleanOr(stored.grammarCheck, false),
    experimentalDocumentFormats: booleanOr(stored.experimentalDocumentFormats, false),
    archiveOnDelete: booleanOr(stored.archiveOnDelete, true),
    archiveRetentionDays: retentionDays(stored.archiveRetentionDays),
    vaultSources,
    /** The folder of the first mounted vault. */
    vaultPath: activeVaultPath(vaultSources),

    shareUsageStats: booleanOr(stored.shareUsageStats, true),
  };
}

/**
 * Builds the bindings in three layers, the later one winning: the app's defaults, the host's
 * proposal for `dictate`, then the person's own. With a proposed 'F9' and the stored `{ translate:
 * '' }`, `dictate` is 'F9', `translate` stays empty and the other keys keep their defaults.
 */
function hotkeysFrom(stored: unknown, proposed: DictationKeyDefault | null): Hotkeys {
  // Drops entries that aren't text, so the default shows through for them. An empty text has to
  // pass, because it records that a binding was taken away; a test for truth here would bring the
  // default back.
  const own = Object.entries(fieldsOf(stored)).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  // The order of the spreads is the order of precedence. Without a proposal the middle one spreads
  // null, which adds nothing.
  return { ...DEFAULT_HOTKEYS, ...(proposed && { dictate: proposed.binding }), ...Object.fromEntries(own) };
}

/** How long an archived note is kept before it is deleted for good. */
export function retentionDays(days: unknown): number {
  // Rounds first and then keeps the number within 3 to 30: 7.6 gives 8, 0 gives 3 and 45 gives 30.
  // What isn't a finite number gives 7, including the text '14', NaN and Infinity. The check for
  // finite numbers matters because NaN has the type 'number' and would pass through the rounding.
  return typeof days === 'number' && Number.isFinite(days) ? clamp(Math.round(days), 3, 30) : 7;
}

export function cutVocabulary(words: unknown): string {
  // The limit counts UTF-16 units, not words, so the last word may be cut short. Shorter text
  // comes back as it is, with its spaces and line breaks.
  return typeof words === 'string' ? words.slice(0, DICTATION_VOCABULARY_MAX_CHARS) : '';
}
