/**
 * Shares copied texts with the person's other devices, through the reactive backend. Nobody waits for it: what fails is reported.
 * What other devices share comes in through the store's `addRemote`.
 */
import { wholeCharacters } from '@/domain/whole-characters';
import { followAccount } from '@/foundation/account/account-action';
import { getOwnerInUse } from '@/foundation/account/account-local';
import { backendMutation, captureBackendMutationSession } from '@/foundation/cloud/backend/backend-client';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import type { ClipboardPorts } from './clipboard-state';

export const CLIPBOARD_SYNC_KEY = 'quenvarlis-clipboard-sync-v1';
const CHOSEN_BY_KEY = 'quenvarlis-clipboard-sync-chosen-by-v1';
const DEVICE_KEY = 'quenvarlis-clipboard-device-v1';

const LONGEST_SHARED_TEXT = 10_000;
const MOST_REMEMBERED = 60;

/** The latest first. */
let sharedTexts: readonly string[] = [];

/** For a change of account: the next one's devices have none of them. */
export function forgetSharedTexts(): void {
  sharedTexts = [];
}

/** Sends a text that isn't among those that were sent last. Without an account there is nobody to share with. */
export async function shareClipboardText(entryText: string): Promise<void> {
  const text = wholeCharacters(entryText.slice(0, LONGEST_SHARED_TEXT));
  const session = captureBackendMutationSession();
  if (!session || text === '' || sharedTexts.includes(text)) return;
  const isOurs = followAccount();
  sharedTexts = [text, ...sharedTexts].slice(0, MOST_REMEMBERED);
  try {
    await session.mutation('clipboardSync:add', {
      text,
      device: 'desktop',
      deviceId: clipboardDeviceId(),
      kind: 'copy',
    });
  } catch (failure) {
    if (!isOurs()) return;
    sharedTexts = sharedTexts.filter((shared) => shared !== text);
    reportError('clipboard.sync.share', failure);
  }
}

/** The id under which the backend knows this device. */
export function clipboardDeviceId(): string {
  const stored = localStorage.getItem(DEVICE_KEY);
  if (stored) return stored;
  const id = `pc-${crypto.randomUUID()}`;
  localStorage.setItem(DEVICE_KEY, id);
  return id;
}

/** Whether this account has chosen to share its clipboard. Another account's choice on this device doesn't count. */
export function isSyncStored(): boolean {
  const [choice, chosenBy] = [CLIPBOARD_SYNC_KEY, CHOSEN_BY_KEY].map((key) =>
    tryStorage(() => localStorage.getItem(key)),
  );
  return choice === 'on' && !!chosenBy && chosenBy === getOwnerInUse();
}

function storeSync(enabled: boolean): void {
  tryStorage(() => {
    // First, because storage may refuse any of the next steps: nobody's choice may count for somebody else.
    localStorage.removeItem(CLIPBOARD_SYNC_KEY);
    localStorage.setItem(CHOSEN_BY_KEY, getOwnerInUse() ?? '');
    localStorage.setItem(CLIPBOARD_SYNC_KEY, enabled ? 'on' : 'off');
  });
}

/** Shows the change at once, and takes it back when the backend refuses it. */
export async function toggleClipboardSync({ get, set }: ClipboardPorts): Promise<void> {
  const enabled = !get().syncEnabled;
  const isOurs = followAccount();
  /** False once the person has changed their mind, or another one is here. */
  const isWanted = () => isOurs() && get().syncEnabled === enabled;
  set({ syncEnabled: enabled });
  try {
    await backendMutation('clipboardSync:setEnabled', { enabled });
    if (isWanted()) storeSync(enabled);
  } catch (failure) {
    if (isWanted()) set({ syncEnabled: !enabled });
    if (isOurs()) reportError('clipboard.sync.toggle', failure);
  }
}
