/**
 * The settings of this window. They work from their defaults alone; `load` puts the stored ones in use, which the
 * phone's page never asks for. A setter changes the state at once and then stores its change; `setState` stores nothing.
 */
import { GLOBAL_HOTKEY_PREFERENCE_KEYS } from '@host-shared/shortcut-contract';
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';
import {
  type AppearanceContrast,
  type AppearanceMotion,
  normalizeAppearanceContrast,
  normalizeAppearanceMotion,
  normalizeAppearanceTransparency,
  normalizeSkinId,
  normalizeWidgetSize,
  normalizeWidgetVariant,
} from '@/foundation/appearance/preferences';
import { fireAndForgetCloudMutation } from '@/foundation/cloud/backend/backend-functions';
import { plainText } from '@/foundation/failures/technical-text';
import { normalizeLanguageTag } from '@/foundation/i18n/codes';
import { syncMainUiStrings } from '@/foundation/i18n/host-strings';
import { loadUiLocale } from '@/foundation/i18n/locale-files';
import { systemUiLocale } from '@/foundation/i18n/locales';
import { type OutputMode, effectiveOutputMode } from '@/foundation/i18n/output-modes';
import { registerUiLanguage } from '@/foundation/i18n/translate';
import type { UiLocale } from '@/foundation/i18n/ui-locale-meta';
import { defaultGlobalHotkey, effectiveGlobalHotkeys } from '@/foundation/shortcuts/bindings';
import {
  type AppSettings,
  type SettingsInUse,
  type StoredSettings,
  cutVocabulary,
  readSettings,
  retentionDays,
} from './app-settings';
import { tellHost, watchHotkeyStatus } from './host-sync';
import { installCrossWindowStorageSync, loadSettings, showAppearance } from './load';
import { loadSettingsFromStorage, persistSettings, registerSettingsInUse } from './persistence';
import { forgetSecrets, setSecrets } from './secret-settings';
import { type Secrets, secretsIn } from './secret-store';
import {
  enginePreferenceForSelection,
  normalizeAssistantEngine,
  normalizeModelSelection,
  selectionForEngine,
} from './values/assistant-model';
import { clearAutomaticInputFallback } from './values/automatic-input';
import { withoutDefaultDictateBinding } from './values/dictation-key';
import { type NoteReadingSettings, normalizeNoteReading } from './values/note-reading';
import type { ReaderDisplaySettings } from './values/reader-display';
import { type ScreenTranslatorSettings, normalizeScreenTranslator } from './values/screen-translator';
import { normalizeTtsLanguage, normalizeTtsVoice } from './values/speech';
import type { TranscribeChoice } from './values/transcribe-choice';
import { DEFAULT_WAKE_WORD, WAKE_PHRASE_MAX_CHARS, type WakeWordSettings, normalizeWakeWord } from './values/wake-word';
import {
  type VaultIdentity,
  type VaultSource,
  activateVault,
  activeVaultPath,
  addVault,
  relocateVault,
} from './vault-sources';

/**
 * The setters' types come from the returned object, so a new one needs no second declaration.
 * `settingsActions` takes the narrower `SettingsInUse`, which keeps this type from depending on
 * itself.
 */
type SettingsState = AppSettings & ReturnType<typeof settingsActions>;

/**
 * Of the stored record, only the language is read here; the rest stays at its defaults and the
 * keys stay empty until `load`.
 */
export const useSettingsStore = create<SettingsState>()((set, get) => ({
  ...readSettings({ uiLanguage: loadSettingsFromStorage()['uiLanguage'] }),
  ...secretsIn({}),
  ...settingsActions({ get, set }),
}));

function settingsActions(settings: SettingsInUse) {
  const { get, set } = settings;
  // The state comes first, because storing can fall back on the settings in use: after a damaged
  // record, the cloud is sent those, and they must already hold this change.
  const save = (changes: Partial<StoredSettings>) => {
    set(changes);
    persistSettings(changes);
  };
  /** A setter that takes its value as it is. */
  const setter =
    <Name extends keyof StoredSettings>(name: Name) =>
    (value: StoredSettings[Name]) => {
      // Filled in two steps because TypeScript widens a computed generic name inside an object
      // literal and would lose the link between the name and its value.
      const changes: Partial<StoredSettings> = {};
      changes[name] = value;
      save(changes);
    };
  // The page is redrawn from the state after the save, so `get` already has the change. Setting
  // the theme to 'dark', for instance, ends as that class on the root element.
  const saveAppearance = (changes: Partial<StoredSettings>) => {
    save(changes);
    showAppearance(get());
  };

  /** The whole map is stored, except a dictation key that only the host proposed. */
  const saveHotkeys = (changedKey: string, hotkeys: AppSettings['hotkeys']) => {
    set({ hotkeys });
    // With F9 proposed by the host and 'translate' set to Alt+Y, the state holds both and the
    // record just the second. Storing F9 would turn the proposal into a choice.
    persistSettings({ hotkeys: withoutDefaultDictateBinding(hotkeys, get().dictationKeyDefault) });
    // Editor bindings such as 'editor.bold' end here, since the host registers global ones alone.
    // For those it gets the whole effective map, not the one that changed.
    if (!GLOBAL_HOTKEY_PREFERENCE_KEYS.includes(changedKey)) return;
    tellHost((host) => host.updateHotkeys?.(effectiveGlobalHotkeys(hotkeys)));
  };
  const setHotkey = (key: string, binding: string) => {
    // Listening starts before the change is sent, so the host's verdict on it is heard even if
    // `load` never ran. The setter hands itself over: when Alt+Y is refused and Alt+T registered,
    // Alt+T comes back through here and is stored.
    watchHotkeyStatus(() => get().hotkeys, setHotkey);
    saveHotkeys(key, { ...get().hotkeys, [key]: binding });
  };

  // `enabled: false` stands after the old values to override them. The merge is shallow: a new
  // finish phrase replaces that whole object and leaves the activation phrase alone.
  const saveWakeWord = (changes: Partial<WakeWordSettings>) => {
    // New words must be turned on again, because only then are they checked.
    save({ wakeWord: { ...get().wakeWord, enabled: false, ...changes } });
  };
  // The list and the active path are saved together, so that the path can't point to a source that
  // is gone. Unless the caller names a path, it is worked out from the new list.
  const saveVaults = (vaultSources: VaultSource[], vaultPath = activeVaultPath(vaultSources)) =>
    save({ vaultSources, vaultPath });

  const load = (): Promise<void> => {
    watchHotkeyStatus(() => get().hotkeys, setHotkey);
    // Word from another window runs `load` again, and with it both registrations, so they have to
    // bear being repeated.
    installCrossWindowStorageSync(() => void load());
    return loadSettings(settings);
  };

  // The setters work through `get` and `set` and not through `this`, so they can be taken off the
  // state and called on their own, even from an old snapshot.
  return {
    load,

    // Appearance
    setTheme: (theme: StoredSettings['theme']) => saveAppearance({ theme }),
    // Values are normalized before they are saved, so the state and the record hold the same valid
    // one.
    setSkinId: (id: string) => saveAppearance({ skinId: normalizeSkinId(id) }),
    setAppearanceContrast: (contrast: AppearanceContrast) =>
      saveAppearance({ appearanceContrast: normalizeAppearanceContrast(contrast) }),
    setAppearanceMotion: (motion: AppearanceMotion) =>
      saveAppearance({ appearanceMotion: normalizeAppearanceMotion(motion) }),
    setAppearanceTransparency: (transparency: string) =>
      saveAppearance({ appearanceTransparency: normalizeAppearanceTransparency(transparency) }),

    /** What is derived from the language and wasn't chosen follows it. */
    setUiLanguage(choice: UiLocale | 'system') {
      const uiLanguage = choice === 'system' ? systemUiLocale() : choice;
      // Whoever shows the texts tells of a language that can't be loaded; until then they are English.
      loadUiLocale(uiLanguage).catch(() => undefined);
      syncMainUiStrings(uiLanguage).catch(tellHostOfMissingTexts);
      // Derived again from the record and not from the state, because only the record tells a
      // choice from a derived value. With nothing chosen, 'es' makes both translation targets
      // 'es'; a stored target stays.
      const { translateTo, screenTranslator } = readSettings({ ...loadSettingsFromStorage(), uiLanguage });
      set({ uiLanguage, uiLanguageFollowsSystem: choice === 'system', translateTo, screenTranslator });
      // The language alone is stored. Storing the derived targets would make them choices that no
      // longer follow it. Undefined takes the field out of the record, so 'system' is looked up
      // anew at the next start.
      persistSettings({ uiLanguage: choice === 'system' ? undefined : choice });
    },

    // The voice widget
    setOverlayEnabled(overlayEnabled: boolean) {
      save({ overlayEnabled });
      tellHost((host) => host.updateSttSettings?.({ overlay_enabled: overlayEnabled }));
      // The setting alone doesn't move the widget, so the host is also told to show or hide it
      // now.
      tellHost((host) => (overlayEnabled ? host.showOverlay?.() : host.hideOverlay?.()));
    },
    resetOverlayPosition: () => tellHost((host) => host.resetOverlayPosition?.()),
    setWidgetVariant: (variant: string) => save({ widgetVariant: normalizeWidgetVariant(variant) }),
    setWidgetSize: (size: number) => save({ widgetSize: normalizeWidgetSize(size) }),
    setWidgetIdleAnimation: setter('widgetIdleAnimation'),
    setWidgetTaskPrivacy: setter('widgetTaskPrivacy'),
    setWidgetTranslatorMode: setter('widgetTranslatorMode'),

    // The desktop host
    setMinimizeToTray(minimizeToTray: boolean) {
      save({ minimizeToTray });
      // Only the changed field is sent; the setter for notifications uses the same call for its
      // own.
      tellHost((host) => host.updateTraySettings?.({ minimizeToTray }));
    },
    setShowNotifications(showNotifications: boolean) {
      save({ showNotifications });
      tellHost((host) => host.updateTraySettings?.({ showNotifications }));
    },
    setHotkeyMode(hotkeyMode: StoredSettings['hotkeyMode']) {
      save({ hotkeyMode });
      tellHost((host) => host.updateSttSettings?.({ hotkey_mode: hotkeyMode }));
    },
    setHotkey,
    /** Back to the host's proposal or the built-in binding; editor commands have theirs in the shortcut contract. */
    resetHotkey(key: string) {
      const { [key]: _, ...others } = get().hotkeys;
      // The host proposes a key for dictation alone. With F9 proposed, 'dictate' returns to F9,
      // otherwise to the built-in binding.
      const proposed = key === 'dictate' ? get().dictationKeyDefault?.binding : undefined;
      const binding = proposed ?? defaultGlobalHotkey(key);
      // A command without a binding to return to loses its entry. An empty text would instead
      // count as a choice to have none.
      saveHotkeys(key, binding ? { ...others, [key]: binding } : others);
    },

    // Dictation and live text
    setDictationCueSounds: setter('dictationCueSounds'),
    setDictationVocabulary: (words: string) => save({ dictationVocabulary: cutVocabulary(words) }),
    setPremiumRealtimeEnabled: setter('premiumRealtimeEnabled'),
    setRecoveryRetention: setter('recoveryRetention'),
    setMeetingConsentNoticeDismissed: setter('meetingConsentNoticeDismissed'),
    setMeetingAutoSummary: setter('meetingAutoSummary'),
    setAudioDevice(audioDevice: string | null, label?: string | null) {
      const earlier = get();
      // Compared with the state before the save. Choosing another device ends the automatic
      // fallback; naming the same one again leaves it alone.
      const sameDevice = audioDevice === earlier.audioDevice;
      if (!sameDevice) clearAutomaticInputFallback();
      // An empty label counts as none. The same device then keeps the label it had, so 'usb' stays
      // 'Desk', while another device starts without one. With no device at all, the label is null.
      const knownLabel = label || (sameDevice ? earlier.audioDeviceLabel : null);
      save({ audioDevice, audioDeviceLabel: audioDevice ? knownLabel : null });
    },
    setTranscribeChoice({ language, diarization }: TranscribeChoice) {
      set({ transcribeChoice: { language, diarization } });
      // `speakersAsked` goes into the record alone: it notes that the question was answered, and
      // the state has no use for it.
      persistSettings({ transcribeChoice: { language, diarization, speakersAsked: true } });
    },
    // Normalizing can refuse the wish: with 'Quenvaron' as the finish phrase, the wake word stays
    // off.
    setWakeWordEnabled: (enabled: boolean) => save({ wakeWord: normalizeWakeWord({ ...get().wakeWord, enabled }) }),
    setWakeWordLanguage: (language: WakeWordSettings['language']) => saveWakeWord({ language }),
    // Longer phrases are cut, not refused. The other phrase and the language stay, but the wake
    // word goes off.
    setWakeWordPhrase: (which: 'activation' | 'finish', phrase: string) =>
      saveWakeWord({ [which]: { phrase: phrase.slice(0, WAKE_PHRASE_MAX_CHARS) } }),
    resetWakeWordPhrases: () =>
      saveWakeWord({ activation: DEFAULT_WAKE_WORD.activation, finish: DEFAULT_WAKE_WORD.finish }),

    // Translation
    setTranslateEnabled: (translateEnabled: boolean) =>
      save({ translateEnabled, liveOutputMode: effectiveOutputMode(translateEnabled, get().liveOutputMode) }),
    // The counterpart of `setTranslateEnabled`: both fields are saved in one change, so 'original'
    // can't stand beside translation turned on.
    setLiveOutputMode: (liveOutputMode: OutputMode) =>
      save({ liveOutputMode, translateEnabled: liveOutputMode !== 'original' }),
    setTranslateTo: setter('translateTo'),
    setDictationOutputLanguage: (tag: string | null) => save({ dictationOutputLanguage: normalizeLanguageTag(tag) }),
    setScreenTranslator(changes: Partial<ScreenTranslatorSettings>) {
      // The changes are laid over the current values first, so a partial change is normalized as a
      // whole. The opacity is then taken from the result, because the changes may not contain it.
      const screenTranslator = normalizeScreenTranslator({ ...get().screenTranslator, ...changes });
      save({ screenTranslator });
      tellHost((host) => host.translator?.setOpacity?.(screenTranslator.lens_opacity));
    },

    // Reading
    setTtsLanguage: (language: string) => save({ ttsLanguage: normalizeTtsLanguage(language) }),
    setTtsVoice: (voice: string) => save({ ttsVoice: normalizeTtsVoice(voice) }),
    setReaderDisplay: (changes: Partial<ReaderDisplaySettings>) =>
      save({ readerDisplay: { ...get().readerDisplay, ...changes } }),
    setNoteReading: (changes: Partial<NoteReadingSettings>) =>
      save({ noteReading: normalizeNoteReading({ ...get().noteReading, ...changes }) }),

    // The assistant
    setApiMode: setter('apiMode'),
    // `setSecrets` runs this function twice, on the keys in use and later on the stored ones. It
    // therefore has to touch its own field alone and have no side effects. Nobody waits for the
    // promise: a failure to store is reported inside, and the key works until the window closes.
    setCodexApiKey: (key: string) => void setSecrets(settings, (keys) => ({ ...keys, codexApiKey: key.trim() })),
    /** An empty key removes the one that was there. */
    setByokKeys: (changes: Secrets['byokKeys']) =>
      void setSecrets(settings, (keys) => secretsIn({ ...keys, byokKeys: { ...keys.byokKeys, ...changes } })),
    setAssistantAutocomplete: setter('assistantAutocomplete'),
    setAssistantAcceptKey: setter('assistantAcceptKey'),
    setAssistantSpeakReplies: setter('assistantSpeakReplies'),
    setAssistantEnginePreference(engine: unknown) {
      const assistantEnginePreference = normalizeAssistantEngine(engine);
      // The engine and the model selection describe one choice, so each setter derives the other:
      // 'normal' brings a selection with the effort 'basic'.
      const assistantModelSelection = selectionForEngine(assistantEnginePreference);
      save({ assistantEnginePreference, assistantModelSelection });
    },
    setAssistantModelSelection(value: unknown) {
      const selection = normalizeModelSelection(value);
      // A value that isn't a selection changes nothing, so the engine and the selection stay a
      // pair.
      if (!selection) return;
      save({ assistantModelSelection: selection, assistantEnginePreference: enginePreferenceForSelection(selection) });
    },

    // Notes
    setGrammarCheck(grammarCheck: boolean) {
      save({ grammarCheck });
      // Sent by a mutation of its own, apart from the synced app settings. The setter doesn't wait
      // for it.
      fireAndForgetCloudMutation('userPreferences:setGrammarCheck', { grammarCheck });
    },
    setExperimentalDocumentFormats: setter('experimentalDocumentFormats'),
    setArchiveOnDelete: setter('archiveOnDelete'),
    setArchiveRetentionDays: (days: number) => save({ archiveRetentionDays: retentionDays(days) }),
    setShareUsageStats: setter('shareUsageStats'),

    // Vaults
    /** Without a path no vault is active until the next `load`; the list stays. */
    setVaultPath(path: string | null) {
      // An empty path counts as none. A given one is passed on as it is, so it becomes the active
      // path without being worked out from the list.
      if (path) saveVaults(activateVault(get().vaultSources, path), path);
      else save({ vaultPath: null });
    },
    setVaultSources: (sources: VaultSource[]) => saveVaults(sources),
    addVaultSource(path: string, name?: string, identity?: VaultIdentity): VaultSource {
      const { sources, added } = addVault(get().vaultSources, path, name, identity);
      saveVaults(sources);
      // The caller gets the source itself, because its id is needed to remove, mount or relocate
      // it later.
      return added;
    },
    // The active path is worked out from what is left, and becomes null when the last source goes.
    removeVaultSource: (vaultId: string) =>
      saveVaults(get().vaultSources.filter((source) => source.vaultId !== vaultId)),
    // The source is copied, not changed in place, since the old list still belongs to the earlier
    // state.
    setVaultMounted: (vaultId: string, mounted: boolean) =>
      saveVaults(get().vaultSources.map((source) => (source.vaultId === vaultId ? { ...source, mounted } : source))),
    relocateVaultSource: (vaultId: string, path: string, identity?: VaultIdentity) =>
      saveVaults(relocateVault(get().vaultSources, vaultId, path, identity)),
  };
}

/**
 * The window's own texts are loaded separately, so this failure goes to the host's diagnostics and
 * the choice of language stands.
 */
function tellHostOfMissingTexts(error: unknown): void {
  const message = 'Native dialogs keep their previous language';
  tellHost((host) => host.pushDiag?.({ message, detail: plainText(error), context: 'i18n', tone: 'error' }));
}

// These modules are imported above and get their way to the store here, as soon as this one is
// loaded. They are given functions, not values, so each reads the state of the moment when it
// asks.
registerUiLanguage(() => useSettingsStore.getState().uiLanguage);
registerSettingsInUse(() => useSettingsStore.getState());
registerAccountSteps({
  // Clears the keys in use without touching the protected storage, where they wait for their
  // account to return.
  reset: () => forgetSecrets({ get: useSettingsStore.getState, set: useSettingsStore.setState }),
  // Runs `load` for the account then in use, which fills in its settings and its keys.
  recall: () => useSettingsStore.getState().load(),
});
