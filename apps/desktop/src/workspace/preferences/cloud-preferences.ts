/**
 * What a person chose follows them from device to device through one record in the cloud. After a sign-in, this device takes over
 * what the others changed.
 */
import { isRecord, textOrNull, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { getAccountLocalOwner, isAccountLocalOwner } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { saveAvatar } from '@/foundation/account/avatar';
import { rehydrateCustomPrompts } from '@/foundation/account/custom-prompts';
import { isBackendDocumentsEnabled } from '@/foundation/cloud/backend/backend-areas';
import { fireAndForgetCloudMutation, readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { rehydrateAppSettings } from '@/foundation/settings/cloud-sync';
import { persistSettings } from '@/foundation/settings/persistence';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { rehydrateFormatPresets } from '@/text/format-presets/storage';
import { getDictionaryWords, seedDictionaryWords } from '@/text/spellcheck/custom-dictionary';
import { rehydrateFolderPrefs } from '../folders/folder-prefs';
import { useFoldersStore } from '../folders/folders-store';
import { rehydrateNotesView } from '../notes/notes-view';
import { sendUnsentWords, withUnsentWords } from './dictionary-changes';

export interface UserPreferences {
  readonly customDictionary: readonly string[];
  readonly grammarCheck: boolean;
  readonly avatar: string | null;
  readonly onboarding: UnknownRecord | null;
  readonly signupLanding: string | null;
  readonly assistantInstructions: UnknownRecord | null;
}

export function mirrorAvatar(avatar: string | null): void {
  fireAndForgetCloudMutation('userPreferences:setAvatar', { avatar });
}

/** Null when the cloud can't say. For what it never heard of, what this device has holds. */
export async function fetchUserPreferences(): Promise<UserPreferences | null> {
  await sendUnsentWords();
  return readUserPreferences();
}

async function readUserPreferences(): Promise<UserPreferences | null> {
  if (!isBackendDocumentsEnabled()) return null;
  try {
    const record = await readCloudPreferences();
    const { customDictionary: words, grammarCheck, onboarding, assistantInstructions } = record;
    return {
      customDictionary: Array.isArray(words) ? withUnsentWords(textsOf(words)) : getDictionaryWords(),
      grammarCheck: typeof grammarCheck === 'boolean' ? grammarCheck : useSettingsStore.getState().grammarCheck,
      avatar: textOrNull(record['avatar']),
      onboarding: isRecord(onboarding) ? onboarding : null,
      signupLanding: textOrNull(record['signupLanding']),
      assistantInstructions: isRecord(assistantInstructions) ? assistantInstructions : null,
    };
  } catch {
    // This device goes on with what it has.
    return null;
  }
}

/** Ends when everything was taken over, or couldn't be. Nothing is, once another account is here. */
export async function rehydrateUserPreferences(
  setGrammarCheck: (on: boolean) => void,
  accountId?: string,
): Promise<void> {
  const isCurrent = () => accountId === undefined || isAccountLocalOwner(accountId);
  await sendUnsentWords();
  if (!isCurrent()) return;
  // From here on all ask at the same moment, and the cloud answers once.
  const preferences = readUserPreferences();
  const takenOver = preferences.then((known) => {
    if (known && isCurrent()) takeOver(known, setGrammarCheck, accountId);
  });
  refreshed = { preferences, accountId, owner: getAccountLocalOwner() };
  await Promise.allSettled([
    rehydrateFolderPrefs(accountId).then(({ folderOrder }) => {
      if (folderOrder && isCurrent()) useFoldersStore.setState({ folderOrder });
    }),
    rehydrateAppSettings().then(async (synced) => {
      await takenOver;
      if (synced) await useSettingsStore.getState().load();
    }),
    rehydrateCustomPrompts(),
    rehydrateFormatPresets(),
    rehydrateNotesView(),
    ...Array.from(refreshes, runRefresh),
  ]);
  await takenOver;
}

function takeOver(
  { customDictionary, grammarCheck, avatar, onboarding, signupLanding }: UserPreferences,
  setGrammarCheck: (on: boolean) => void,
  accountId = getAccountLocalOwner(),
): void {
  for (const word of customDictionary) getDesktopBridge()?.addWordToDictionary?.(word);
  seedDictionaryWords(customDictionary);
  setGrammarCheck(grammarCheck);
  if (onboarding || signupLanding !== null) tellGuide({ onboarding, signupLanding, accountId });
  if (avatar !== null) saveAvatar(avatar);
}

// Those above this floor

type Refresh = (preferences: Promise<UserPreferences | null>, accountId: string | undefined) => unknown;

const refreshes = new Set<Refresh>();

/** What the last sign-in brought. */
let refreshed:
  | {
      readonly preferences: Promise<UserPreferences | null>;
      readonly accountId: string | undefined;
      readonly owner: string | null;
    }
  | undefined;

/**
 * For features that keep preferences of their own: runs with each sign-in, and at once in a module that comes after it. Null stands
 * for a cloud that couldn't be asked.
 */
export function registerPreferenceRefresh(refresh: Refresh): void {
  refreshes.add(refresh);
  // A preference that can't be taken over is left as it is on this device.
  if (refreshed && isAccountLocalOwner(refreshed.owner)) runRefresh(refresh).catch(() => undefined);
}

async function runRefresh(refresh: Refresh): Promise<void> {
  if (refreshed) await refresh(refreshed.preferences, refreshed.accountId);
}

/** How far the person has come in getting to know the app, on any device. */
export interface GuideProgress extends Pick<UserPreferences, 'onboarding' | 'signupLanding'> {
  readonly accountId: string | null;
}

let lastProgress: GuideProgress | undefined;
const listeners = new Set<(progress: GuideProgress) => void>();

/** Hears at once what came before it was here, unless that was another account's. */
export function registerGuideProgress(listener: (progress: GuideProgress) => void): void {
  listeners.add(listener);
  if (lastProgress && isAccountLocalOwner(lastProgress.accountId)) listener(lastProgress);
}

function tellGuide(progress: GuideProgress): void {
  lastProgress = progress;
  for (const listener of listeners) listener(progress);
}

registerAccountSteps({
  load: (owner) => (owner === null ? undefined : rehydrateUserPreferences(takeGrammarCheck, owner)),
});

function takeGrammarCheck(grammarCheck: boolean): void {
  if (grammarCheck === useSettingsStore.getState().grammarCheck) return;
  useSettingsStore.setState({ grammarCheck });
  persistSettings({ grammarCheck });
}
