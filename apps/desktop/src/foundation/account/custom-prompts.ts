/** What a person asks the assistant again and again, in their own words. */
import { useSyncExternalStore } from 'react';
import { fieldsOf, listOf, nonEmptyTextOr } from '@/domain/unknown-value';
import { getOwnerInUse } from './account-local';
import { accountRecord } from './account-record';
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

const prompts = accountRecord({ key: CUSTOM_PROMPTS_KEY, read: readPrompts });

export const loadCustomPrompts = prompts.get;

/**
 * The owner is read once, so that the list and the mark of an unsent change belong to the same
 * account. Without an owner the cloud copy isn't told.
 */
export function saveCustomPrompts(changed: readonly CustomPrompt[]): void {
  const owner = getOwnerInUse();
  prompts.set(changed, owner);
  if (owner) cloudCopy.changed(owner);
}

export function useCustomPrompts(): readonly CustomPrompt[] {
  return useSyncExternalStore(prompts.subscribe, loadCustomPrompts);
}

function readPrompts(list: unknown): readonly CustomPrompt[] {
  return listOf(list).flatMap((item) => {
    const fields = fieldsOf(item);
    // What is missing or isn't text becomes '', so one check below covers every bad shape.
    const [id = '', name = '', prompt = ''] = [fields['id'], fields['name'], fields['prompt']].map((value) =>
      nonEmptyTextOr(value, ''),
    );
    // An empty list drops the item from the flatMap: { id: 'a', name: 'Short' } has no prompt and
    // goes, while a full one without an icon stays and gets DEFAULT_PROMPT_ICON.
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
  key: CUSTOM_PROMPTS_KEY,
  load: loadCustomPrompts,
  // The cloud's list passes the same check as the stored one. It is read back because the cloud
  // copy remembers the result as the last agreed list and merges later changes against it.
  takeOver(accountId, list) {
    prompts.set(readPrompts(list), accountId);
    return prompts.get(accountId);
  },
});

export const { rehydrate: rehydrateCustomPrompts } = cloudCopy;
