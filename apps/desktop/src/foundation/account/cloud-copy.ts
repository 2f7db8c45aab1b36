/**
 * A list that a person keeps on this device, with a copy in the cloud for their others. A change made here wins over the copy
 * until it has been sent.
 */
import { isRecord, listOf } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { backendFunctions, readCloudPreferences } from '@/foundation/cloud/backend/backend-functions';
import { reportError } from '@/foundation/failures/report-error';
import { accountRecord, accountText } from './account-record';
import { type Identified, mergeWithCopy } from './merge-copy';

interface CopiedList<Item extends Identified> {
  /** In the person's preferences. */
  readonly field: string;
  /** The function of the cloud that takes it. */
  readonly mutation: string;
  /** For reports. */
  readonly context: string;
  /** Of the list in local storage. */
  readonly key: string;
  readonly load: (accountId: string) => readonly Item[];
  /** Keeps what the cloud had, and gives what was kept. */
  readonly takeOver: (accountId: string, list: readonly unknown[]) => readonly Item[];
}

export interface CloudCopy<Item> {
  /** To be called after each change made here. */
  changed(accountId: string): void;
  /** Sends the change that waits, after one that is on its way. What fails stays for the next time. */
  sync(accountId: string): Promise<void>;
  /** Takes over what another device changed. Gives the list that holds now, or null when the cloud had nothing to say. */
  rehydrate(): Promise<readonly Item[] | null>;
}

export function createCloudCopy<Item extends Identified>(list: CopiedList<Item>): CloudCopy<Item> {
  /** How often each account's list was changed here: tells whether one changed while the cloud answered. */
  const changes = new Map<string, number>();
  const running = new Map<string, Promise<void>>();
  /** Marks a change that the cloud doesn't have yet. */
  const unsent = accountText({ key: list.key, part: 'pending', read: (mark) => mark });
  const isUnsent = (accountId: string) => unsent.get(accountId) === '1';
  /** The list as this device and the cloud last agreed on it. */
  const known = accountRecord({
    key: list.key,
    part: 'pending:known',
    read: (stored): readonly Identified[] => listOf(stored).filter(isIdentified),
  });

  const sendUnsent = async (accountId: string) => {
    const backend = backendFunctions();
    if (!backend || accountId !== getAccountLocalOwner() || !isUnsent(accountId)) return;
    try {
      const { [list.field]: copy } = await readCloudPreferences();
      if (accountId !== getAccountLocalOwner()) return;
      const before = changes.get(accountId);
      const ours = list.load(accountId);
      const merged = mergeWithCopy(known.get(accountId), ours, copy);
      await backend.mutation(list.mutation, { [list.field]: merged });
      if (before !== changes.get(accountId)) return void known.set(ours, accountId);
      known.set(merged === ours ? ours : list.takeOver(accountId, merged), accountId);
      unsent.set(null, accountId);
    } catch (failure) {
      reportError(`${list.context}.sync`, failure);
    }
  };

  const sync = async (accountId: string) => {
    const sending = (running.get(accountId) ?? Promise.resolve()).then(() => sendUnsent(accountId));
    running.set(accountId, sending);
    await sending;
    if (running.get(accountId) === sending) running.delete(accountId);
  };

  return {
    changed(accountId) {
      changes.set(accountId, (changes.get(accountId) ?? 0) + 1);
      unsent.set('1', accountId);
      void sync(accountId);
    },
    sync,
    async rehydrate() {
      const accountId = getAccountLocalOwner();
      if (!accountId || !backendFunctions()) return null;
      if (isUnsent(accountId)) {
        await sync(accountId);
        return list.load(accountId);
      }
      const before = changes.get(accountId);
      try {
        const copy = (await readCloudPreferences())[list.field];
        const isChanged = before !== changes.get(accountId) || isUnsent(accountId);
        if (isChanged || accountId !== getAccountLocalOwner() || !Array.isArray(copy)) return null;
        const taken = list.takeOver(accountId, copy);
        known.set(taken, accountId);
        return taken;
      } catch (failure) {
        reportError(`${list.context}.load`, failure);
        return null;
      }
    },
  };
}

function isIdentified(item: unknown): item is Identified {
  return isRecord(item) && typeof item['id'] === 'string';
}
