/** What a person asks the assistant again and again, in their own words. */
import { useSyncExternalStore } from 'react';
import { fieldsOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { tryStorage } from '@/foundation/storage/try-storage';
import {
  accountScopedKey,
  getAccountLocalOwner,
  readAccountLocal,
  subscribeAccountLocalOwner,
  writeAccountLocal,
} from './account-local';
import { createCloudCopy } from './cloud-copy';

export const CUSTOM_PROMPTS_KEY = 'quenvarlis-custom-prompts';
export const DEFAULT_PROMPT_ICON = 'auto_fix_high';

export interface CustomPrompt {
  readonly id: string;
  readonly name: string;
  readonly prompt: string;
  /** A glyph of the icon font. */
  readonly icon: string;
}

export function loadCustomPrompts(owner = getAccountLocalOwner()): readonly CustomPrompt[] {
  return readPrompts(tryStorage<unknown>(() => JSON.parse(readAccountLocal(CUSTOM_PROMPTS_KEY, owner) ?? '[]')));
}

export function saveCustomPrompts(prompts: readonly CustomPrompt[]): void {
  const owner = getAccountLocalOwner();
  tryStorage(() => {
    write(prompts, owner);
    if (owner) cloudCopy.changed(owner);
  });
}

function write(prompts: readonly CustomPrompt[], owner: string | null): void {
  writeAccountLocal(CUSTOM_PROMPTS_KEY, JSON.stringify(prompts), owner);
  forget();
}

function readPrompts(list: unknown): CustomPrompt[] {
  if (!Array.isArray(list)) return [];
  return list.flatMap((item) => {
    const fields = fieldsOf(item);
    const [id = '', name = '', prompt = ''] = [fields['id'], fields['name'], fields['prompt']].map((value) =>
      nonEmptyTextOr(value, ''),
    );
    if (!id || !name || !prompt) return [];
    return {
      id,
      name,
      prompt,
      icon: nonEmptyTextOr(fields['icon'], DEFAULT_PROMPT_ICON),
    };
  });
}

const cloudCopy = createCloudCopy<CustomPrompt>({
  field: 'customPrompts',
  mutation: 'userPreferences:setCustomPrompts',
  context: 'custom-prompts',
  unsentKey: (accountId) => `${accountScopedKey(CUSTOM_PROMPTS_KEY, accountId)}:pending`,
  load: loadCustomPrompts,
  takeOver(accountId, list) {
    const prompts = readPrompts(list);
    write(prompts, accountId);
    return prompts;
  },
});

export const { rehydrate: rehydrateCustomPrompts } = cloudCopy;

// On screen

const listeners = new Set<() => void>();
let shown: readonly CustomPrompt[] | null = null;

export function useCustomPrompts(): readonly CustomPrompt[] {
  return useSyncExternalStore(subscribe, () => (shown ??= loadCustomPrompts()));
}

function subscribe(listener: () => void): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key === null || key === CUSTOM_PROMPTS_KEY) forget();
  };
  listeners.add(listener);
  window.addEventListener('storage', onStorage);
  const unsubscribe = subscribeAccountLocalOwner(forget);
  return () => {
    listeners.delete(listener);
    window.removeEventListener('storage', onStorage);
    unsubscribe();
    if (listeners.size === 0) shown = null;
  };
}

function forget(): void {
  shown = null;
  for (const listener of listeners) listener();
}
