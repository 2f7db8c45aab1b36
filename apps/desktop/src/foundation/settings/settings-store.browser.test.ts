/*
 * Drives the settings store in real browser windows that each have their own copy of the modules
 * and share this page's localStorage. A test seeds or damages the stored record, opens windows,
 * calls `load` and the setters, and then looks at the state, the raw storage, the calls that a
 * recording host received or the cloud mutations. What a second or later window shows proves what
 * was stored, because it shares no memory with the first. Setters are checked right after the
 * call; word from another window or the database is waited for with `soon`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import { openWindow as openAnyWindow } from '@dev/testing/window';
import type * as Account from '@/foundation/account/account-session';
import type * as Backend from '@/foundation/cloud/backend/backend-functions';
import type * as Notifications from '@/foundation/failures/notifications';
import type * as Cloud from './cloud-sync';
import type * as Settings from './settings-store';

const RECORD = 'quenvarlis-settings';
/**
 * The matching imports above are types only and vanish when the test runs, so this page has no
 * store of its own. Each window loads the modules from these paths.
 */
const MODULES = {
  settings: 'apps/desktop/src/foundation/settings/settings-store.ts',
  notifications: 'apps/desktop/src/foundation/failures/notifications.ts',
  account: 'apps/desktop/src/foundation/account/account-session.ts',
  backend: 'apps/desktop/src/foundation/cloud/backend/backend-functions.ts',
  cloud: 'apps/desktop/src/foundation/settings/cloud-sync.ts',
};
interface Modules {
  readonly settings: typeof Settings;
  readonly notifications: typeof Notifications;
  readonly account: typeof Account;
  readonly backend: typeof Backend;
  readonly cloud: typeof Cloud;
}

/** Opening another one is a reload. */
async function openWindow({ host, prepare }: { host?: object; prepare?: (page: Window) => void } = {}) {
  const { settings, ...others } = await openAnyWindow<Modules>(MODULES, (page) => {
    // The host has to stand on the page under this name before the modules look for it. Without
    // one the value is undefined, and the window works as a plain browser page.
    Object.assign(page, { quenvarlis: host });
    prepare?.(page);
  });
  // `settings` is the store's `getState`, so each call gives the state of that moment. A result
  // that is kept is a snapshot: its setters still work, but its values grow old.
  return { ...others, settings: settings.useSettingsStore.getState, store: settings.useSettingsStore };
}

/** Word from another window or the database takes long when the machine is busy. */
const soon = (assertion: () => void) => vi.waitFor(assertion, { timeout: 10_000, interval: 10 });
const stored = () => JSON.parse(localStorage.getItem(RECORD) ?? '{}') as Record<string, unknown>;
/**
 * Every value counts, not just the settings record, so a key that slipped into a set-aside copy or
 * another entry would be found too.
 */
const storedTexts = () => Object.values(localStorage).join('\n');

beforeEach(() => localStorage.clear());
afterEach(() => document.body.replaceChildren());

test('changes survive a reload, and another window follows at once', async () => {
  const one = await openWindow();
  const two = await openWindow();
  // Both windows load before anything changes, because `load` is what makes a window listen to the
  // others.
  await Promise.all([one.settings().load(), two.settings().load()]);
  one.settings().setTheme('dark');
  one.settings().setHotkey('dictate', 'Alt+Q');
  one.settings().setHotkey('editor.bold', '');
  // An empty binding is a choice and must arrive as an empty text. `translate` was not touched, so
  // its default has to be filled in beside the two changes.
  const changed = { theme: 'dark', hotkeys: { dictate: 'Alt+Q', 'editor.bold': '', translate: 'Alt+T' } };
  await soon(() => expect(two.settings()).toMatchObject(changed));
  expect(two.page.document.documentElement.className).toBe('dark');

  const later = await openWindow();
  await later.settings().load();
  expect(later.settings()).toMatchObject(changed);
});

test('a damaged record stands aside, and the next change is kept', async () => {
  const damaged = '{"theme":"dark","hotk';
  localStorage.setItem(RECORD, damaged);
  const one = await openWindow();
  await one.settings().load();
  // 'system' is neither the default 'light' nor the 'dark' in the damaged text, so finding it
  // later proves that this change itself was stored.
  one.settings().setTheme('system');

  const later = await openWindow();
  await later.settings().load();
  expect(later.settings().theme).toBe('system');
  const aside = Object.keys(localStorage).filter((key) => key.startsWith(`${RECORD}:corrupt:`));
  expect(aside.map((key) => localStorage.getItem(key))).toEqual([damaged]);
});

test('older records lose what is gone, and gain what is drawn or derived', async () => {
  const record = { claudeApiKey: 'sk-old', vaultPath: '/notes', appearanceMotion: 'wild', later: 'unknown to us' };
  localStorage.setItem(RECORD, JSON.stringify(record));
  const one = await openWindow();
  await one.settings().load();
  expect(storedTexts()).not.toContain('sk-old');
  // Three rules at once: an unknown field is kept, the invalid motion 'wild' becomes 'system', and
  // a missing language is written as null.
  expect(stored()).toMatchObject({ later: 'unknown to us', appearanceMotion: 'system', dictationOutputLanguage: null });
  expect(one.settings()).toMatchObject({ later: 'unknown to us' });

  // The old record has a path but no list, so the first `load` makes the source. An equal source
  // in the next window, id included, shows that it was stored and not made again.
  const [vault] = one.settings().vaultSources;
  const later = await openWindow();
  await later.settings().load();
  expect(later.settings().vaultSources).toEqual([vault]);
});

/**
 * Each value contains the word 'secret', so one search through the storage finds either of them.
 */
const KEYS = { codexApiKey: 'codex-secret', byokKeys: { OPENAI_API_KEY: 'openai-secret' } };

test('provider keys leave the stored record and still work', async () => {
  localStorage.setItem(RECORD, JSON.stringify({ theme: 'dark', ...KEYS }));
  const one = await openWindow();
  const two = await openWindow();
  // `two` finishes first and takes the keys out of the plain record. `one` then has to get them
  // from the protected storage.
  await two.settings().load();
  await one.settings().load();
  expect(one.settings()).toMatchObject({ theme: 'dark', ...KEYS });
  expect(storedTexts()).not.toContain('secret');
  expect(stored()).toMatchObject({ theme: 'dark' });

  // The blank key is trimmed to nothing and so removes the OpenAI entry, while the other is kept
  // without its spaces. The next line changes the keys again before this change is stored; the
  // late answer to the first must not undo the second.
  one.settings().setByokKeys({ OPENAI_API_KEY: ' ', GROQ_API_KEY: ' groq-secret ' });
  one.settings().setCodexApiKey('codex-secret-2');
  const changed = { codexApiKey: 'codex-secret-2', byokKeys: { GROQ_API_KEY: 'groq-secret' } };
  expect(one.settings()).toMatchObject(changed);
  await soon(() => expect(two.settings()).toMatchObject(changed));
  const later = await openWindow();
  await later.settings().load();
  expect(later.settings().byokKeys).toEqual(changed.byokKeys);
  expect(storedTexts()).not.toContain('secret');
});

test('a key that its service refuses appears in no report, even once it is replaced', async () => {
  const host = recordingHost();
  const one = await openWindow({ host: host.bridge });
  // 'sk-first' is the beginning of 'sk-first-second', so hiding the shorter one first would leave
  // '-second' readable. 'short' was a key as well, yet the word 'shorten' in the message has to
  // stay whole.
  for (const key of ['sk-first', 'sk-first-second', 'short']) one.settings().setByokKeys({ OPENAI_API_KEY: key });
  const refusal = 'Incorrect keys: sk-first-second, sk-first. Please shorten it.';
  one.notifications.useNotificationsStore.getState().pushError(refusal, new Error(refusal));
  one.page.dispatchEvent(new Event('pagehide'));
  const { message } = one.notifications.useNotificationsStore.getState().items[0]!;
  expect(message).toBe('Incorrect keys: [hidden], [hidden]. Please shorten it.');
  expect(JSON.stringify(host.calls)).toContain(message);
  expect(JSON.stringify(host.calls) + storedTexts()).not.toContain('sk-first');
});

test('without protected storage, provider keys last as long as the window, and the person is told', async () => {
  localStorage.setItem(RECORD, JSON.stringify(KEYS));
  // Without `subtle`, `canStoreSecrets` answers false: the change stays in the window's memory and
  // fails, which brings up the notice.
  const prepare = (page: Window) => Object.defineProperty(page.crypto, 'subtle', { value: undefined });
  const one = await openWindow({ prepare });
  await one.settings().load();
  // The first `load` has already removed the keys from the record, so the second can find them in
  // memory alone. It must not replace them with empty ones.
  await one.settings().load();
  expect(one.settings()).toMatchObject(KEYS);
  expect(storedTexts()).not.toContain('secret');
  const [notice] = one.notifications.useNotificationsStore.getState().items;
  expect(notice?.message).toContain('until you close this window');
});

test('a change of account swaps settings and provider keys, and swaps them back', async () => {
  const one = await openWindow();
  const { setAccountSession } = one.account;
  await one.settings().load();
  one.settings().setTheme('dark');
  one.settings().setCodexApiKey('codex-secret');

  // The first account takes over what was there before it.
  await setAccountSession({ ownerId: 'ana', token: 'a' });
  await soon(() => expect(one.settings()).toMatchObject({ theme: 'dark', codexApiKey: 'codex-secret' }));
  const switched = setAccountSession({ ownerId: 'ben', token: 'b' });
  // Checked before the switch is awaited: the last account's key has to be gone at once, not when
  // the new account's settings arrive.
  expect(one.settings().codexApiKey).toBe('');
  await switched;
  expect(one.settings()).toMatchObject({ theme: 'light', codexApiKey: '' });
  expect(one.page.document.documentElement.className).toBe('light');

  // The entry from before the sign-in moved to 'ana', so signing out brings back neither her theme
  // nor her key.
  await setAccountSession(null);
  expect(one.settings()).toMatchObject({ theme: 'light', codexApiKey: '' });
  await setAccountSession({ ownerId: 'ana', token: 'a' });
  expect(one.settings()).toMatchObject({ theme: 'dark', codexApiKey: 'codex-secret' });
});

test('the host hears of each change once', async () => {
  const host = recordingHost();
  // `splice(0)` empties the recording, so each call gives what came since the one before. The
  // pattern takes names that begin with one of the three update prefixes, or that end in
  // 'Overlay'.
  const calls = () => host.calls.splice(0).filter(({ member }) => /^update(Hot|Tray|Stt)|Overlay$/.test(member));
  const one = await openWindow({ host: host.bridge });
  await one.settings().load();
  await one.settings().load();
  expect(calls().map(({ member }) => member)).toEqual(['updateHotkeys']);

  one.settings().setOverlayEnabled(false);
  one.settings().setHotkey('editor.bold', 'Alt+B');
  one.settings().setHotkey('translate', 'Alt+Y');
  // Three setters lead to three calls: the overlay makes two, 'editor.bold' makes none because the
  // host doesn't register it, and 'translate' sends the whole map, default dictation key included.
  expect(calls()).toMatchObject([
    { member: 'updateSttSettings', input: [{ overlay_enabled: false }] },
    { member: 'hideOverlay' },
    { member: 'updateHotkeys', input: [{ translate: 'Alt+Y', dictate: 'Alt+X' }] },
  ]);

  // The system refused Alt+Y, so the host registered the default.
  host.report('onHotkeysStatus', { translate: { accel: 'Alt+T', configuredAccel: 'Alt+Y' } });
  expect(one.settings().hotkeys['translate']).toBe('Alt+T');
  // Taking over Alt+T counts as a change and is sent to the host. That call is dropped here, so
  // that the next check sees whether a status that agrees with the settings stays without an
  // answer.
  calls();
  host.report('onHotkeysStatus', { translate: { accel: 'Alt+T', configuredAccel: 'Alt+T' } });
  expect(calls()).toEqual([]);
});

test('on the first run the host proposes the dictation key, which is not stored as a choice', async () => {
  const host = recordingHost();
  host.answers.set('dictationKeyDefaults', { binding: 'F9', mode: 'hold' });
  const one = await openWindow({ host: host.bridge });
  await one.settings().load();
  await soon(() => expect(one.settings()).toMatchObject({ hotkeyMode: 'hold', hotkeys: { dictate: 'F9' } }));
  // The last call counts, since one with the built-in key may have gone out before the host's
  // proposal arrived.
  expect(host.calls.filter(({ member }) => member === 'updateHotkeys').at(-1)?.input).toMatchObject([
    { dictate: 'F9' },
  ]);

  one.settings().setHotkey('translate', 'Alt+Y');
  expect(stored()['hotkeys']).not.toHaveProperty('dictate');
  one.settings().setHotkey('dictate', 'Alt+Q');
  expect(stored()['hotkeys']).toMatchObject({ dictate: 'Alt+Q' });
  // Back to the host's F9, not to the built-in Alt+X.
  one.settings().resetHotkey('dictate');
  expect(one.settings().hotkeys['dictate']).toBe('F9');
});

test('synced settings travel together, and come back from the cloud', async () => {
  const one = await openWindow();
  const mutation = vi.fn(async () => undefined);
  // The query reads this variable when it is called, so a later assignment changes what the cloud
  // answers.
  let answer: unknown = { appSettings: { hotkeyMode: 'hold', theme: 'dark' } };
  one.backend.registerBackendFunctions({ mutation, query: async () => answer });
  await one.settings().load();
  one.settings().setTheme('system');
  expect(mutation).not.toHaveBeenCalled();
  one.settings().setMinimizeToTray(false);
  one.settings().setApiMode('byok');
  const name = 'userPreferences:setAppSettings';
  // The second change sends the first along with it. The theme is missing because it isn't synced.
  expect(mutation).toHaveBeenLastCalledWith(name, { appSettings: { minimizeToTray: false, apiMode: 'byok' } });

  // The cloud's theme is left out of the answer, and after the next `load` the window still has
  // 'system'.
  expect(await one.cloud.rehydrateAppSettings()).toEqual({ hotkeyMode: 'hold' });
  await one.settings().load();
  expect(one.settings()).toMatchObject({ hotkeyMode: 'hold', theme: 'system', apiMode: 'byok' });

  // One change on top of a damaged record must not replace everything that the cloud has.
  localStorage.setItem(RECORD, '{');
  one.settings().setApiMode('cloud');
  const inUse = expect.objectContaining({ apiMode: 'cloud', hotkeyMode: 'hold', minimizeToTray: false });
  expect(mutation).toHaveBeenLastCalledWith(name, { appSettings: inUse });

  // Asked for before the account changes and answered after it, so the answer belongs to nobody in
  // use and must come to null.
  const late = one.cloud.rehydrateAppSettings();
  await one.account.setAccountSession({ ownerId: 'ana', token: 'a' });
  expect(await late).toBeNull();
  answer = { appSettings: { theme: 'dark' } };
  expect(await one.cloud.rehydrateAppSettings()).toBeNull();
});

test('setters keep what belongs together, also without a host', async () => {
  const one = await openWindow();
  const settings = one.settings();
  const selection = { origin: 'quenvarlis', modelId: 'quenvarlis', effortId: 'high' };
  // The steps run in order on one window, and each builds on the state before it. Retention of 1.4
  // days is raised to 3, and 12.5 is rounded to 13. Turning translation on gives 'translated'
  // after 'original' but keeps 'bilingual'. A new wake phrase turns the wake word off, and
  // 'Quenvaron' keeps it off when it is turned on again. The vault's id is looked up when its step
  // runs, because the step before it creates it.
  const steps: [step: () => unknown, expected: object][] = [
    [() => settings.setArchiveRetentionDays(1.4), { archiveRetentionDays: 3 }],
    [() => settings.setArchiveRetentionDays(12.5), { archiveRetentionDays: 13 }],
    [() => settings.setTranslateEnabled(true), { liveOutputMode: 'translated' }],
    [() => settings.setLiveOutputMode('bilingual'), { translateEnabled: true }],
    [() => settings.setTranslateEnabled(true), { liveOutputMode: 'bilingual' }],
    [() => settings.setLiveOutputMode('original'), { translateEnabled: false }],
    [() => settings.setWakeWordEnabled(true), { wakeWord: { enabled: true } }],
    [() => settings.setWakeWordPhrase('finish', 'Quenvaron'), { wakeWord: { enabled: false } }],
    [() => settings.setWakeWordEnabled(true), { wakeWord: { enabled: false, finish: { phrase: 'Quenvaron' } } }],
    [() => settings.setAssistantModelSelection(selection), { assistantEnginePreference: 'deep' }],
    [() => settings.setAssistantModelSelection('deep'), { assistantModelSelection: selection }],
    [() => settings.setAssistantEnginePreference('normal'), { assistantModelSelection: { effortId: 'basic' } }],
    [() => settings.setAudioDevice('usb', 'Desk'), { audioDevice: 'usb', audioDeviceLabel: 'Desk' }],
    [() => settings.setAudioDevice('usb'), { audioDeviceLabel: 'Desk' }],
    [() => settings.setAudioDevice('built-in'), { audioDeviceLabel: null }],
    [
      () => settings.setUiLanguage('es'),
      { uiLanguage: 'es', translateTo: 'es', screenTranslator: { target_lang: 'es' } },
    ],
    [() => settings.setUiLanguage('system'), { uiLanguage: 'en', uiLanguageFollowsSystem: true, translateTo: 'en' }],
    [() => settings.setOverlayEnabled(false), { overlayEnabled: false }],
    [() => settings.resetOverlayPosition(), {}],
    [() => settings.addVaultSource('/notes'), { vaultPath: '/notes' }],
    [() => settings.removeVaultSource(one.settings().vaultSources[0]!.vaultId), { vaultPath: null }],
  ];
  for (const [step, expected] of steps) {
    step();
    expect(one.settings(), String(step)).toMatchObject(expected);
  }
  // The last choice was 'system', which is stored as no language at all.
  expect(stored()).not.toHaveProperty('uiLanguage');
  const later = await openWindow();
  await later.settings().load();
  // The round trip through JSON drops the setters and leaves plain values to compare. The provider
  // keys are taken out because they don't belong to the plain record.
  const { codexApiKey: _, byokKeys: __, ...kept } = JSON.parse(JSON.stringify(one.settings()));
  expect(later.settings()).toMatchObject(kept);
});
